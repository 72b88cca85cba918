/*
 * Fills the middle of the window with the chosen product's screen, or with the projects or CRM
 * view in its place. Product screens marked keepsAlive stay mounted while hidden and learn of it
 * through their visible prop.
 */
import { ErrorBoundary } from '../kit/error-boundary.tsx';
import { KeepAlivePanel } from '../kit/keep-alive-panel.tsx';
import { CrmView } from './crm/crm-view.tsx';
import { useOwnPlace } from './own-place.ts';
import { useProduct } from './product.ts';
import { productScreens } from './products.tsx';
import { ProjectsView } from './projects/projects-view.tsx';
import { useView } from './view.ts';

/** The middle of the window. Each screen fails by itself. */
export const Workspace = () => {
  const view = useView((state) => state.view);
  const mode = useProduct((state) => state.mode);
  const shown = productScreens.find((product) => product.mode === mode);
  // Keyed by the mode while a product is shown, and by the view's name otherwise.
  const place = useOwnPlace(view === 'product' ? mode : view);
  return (
    <main {...place} className="app-workspace" data-scrolls={view !== 'product' || shown?.scrolls}>
      {productScreens.map(({ mode: own, Screen, keepsAlive }) => {
        const visible = view === 'product' && mode === own;
        // A hidden screen without keepsAlive is unmounted here, so its React state is lost when
        // the user goes elsewhere.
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
