import '../ui/styles/base.css';
import { createRoot } from 'react-dom/client';
import { parseStudioPayload } from './payload.ts';

const { projectName } = parseStudioPayload(location.hash);

createRoot(document.getElementById('studio-root') as HTMLElement).render(
  <div className="ui-empty">
    <h1>{projectName || 'Tovix Studio'}</h1>
  </div>,
);
