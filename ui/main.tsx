import './styles/base.css';
import { createRoot } from 'react-dom/client';

createRoot(document.getElementById('root') as HTMLElement).render(
  <div className="ui-empty">
    <h1>Tovix</h1>
  </div>,
);
