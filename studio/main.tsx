/*
 * Reads the payload from the URL hash, builds one studio from it, starts opening that without
 * waiting, and renders the app with the studio in context inside an error boundary.
 */
import '../ui/styles/base.css';
import { createRoot } from 'react-dom/client';
import { RootErrorBoundary } from '../ui/kit/error-boundary.tsx';
import { StudioApp } from './app.tsx';
import { StudioContext } from './context.ts';
import { parseStudioPayload } from './payload.ts';
import { createStudio } from './studio.ts';

const studio = createStudio(parseStudioPayload(location.hash));
void studio.open();

createRoot(document.getElementById('studio-root') as HTMLElement).render(
  <RootErrorBoundary>
    <StudioContext value={studio}>
      <StudioApp />
    </StudioContext>
  </RootErrorBoundary>,
);
