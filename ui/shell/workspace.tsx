import { Users } from 'lucide-react';
import { ErrorBoundary } from '../kit/error-boundary.tsx';
import { KeepAlivePanel } from '../kit/keep-alive-panel.tsx';
import { ComingScreen } from './coming-screen.tsx';
import { useProduct } from './product.ts';
import { productScreens } from './products.tsx';
import { ProjectsView } from './projects/projects-view.tsx';
import { useView } from './view.ts';

const CrmView = () => (
  <ComingScreen icon={Users} name="CRM">
    Your couples, their dates and deliveries. This version of Tovix does not keep them yet.
  </ComingScreen>
);

/** The middle of the window. Each screen fails by itself. */
export const Workspace = () => {
  const view = useView((state) => state.view);
  const mode = useProduct((state) => state.mode);
  return (
    <main className="app-workspace" data-scrolls={view !== 'media-pool' || mode !== 'veloran'}>
      {productScreens.map(({ mode: own, Screen, keepsAlive }) => {
        const visible = view === 'media-pool' && mode === own;
        if (!visible && !keepsAlive) return null;
        return (
          <KeepAlivePanel key={own} visible={visible} running={false}>
            <ErrorBoundary>
              <Screen visible={visible} />
            </ErrorBoundary>
          </KeepAlivePanel>
        );
      })}
      {view === 'projects' && (
        <ErrorBoundary key="projects">
          <ProjectsView />
        </ErrorBoundary>
      )}
      {view === 'crm' && (
        <ErrorBoundary key="crm">
          <CrmView />
        </ErrorBoundary>
      )}
    </main>
  );
};
