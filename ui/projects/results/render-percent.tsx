import './render-percent.css';

/** How far this computer is with a film that it renders in place of the service's. */
export const RenderPercent = ({ pct }: { pct: number }) => (
  <span className="render-percent" role="status" title="Rendering full quality from your originals">
    {Math.round(pct)}%
  </span>
);
