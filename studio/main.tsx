import '../ui/styles/base.css';
import { createRoot } from 'react-dom/client';

createRoot(document.getElementById('studio-root') as HTMLElement).render(
  <div className="ui-empty">
    <h1>Tovix Studio</h1>
  </div>,
);
