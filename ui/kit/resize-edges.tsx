import './resize-edges.css';
import type { HTMLAttributes } from 'react';
import type { Edge } from './monitor/model/viewer-geometry.ts';

const EDGES: Edge[] = ['n', 'e', 's', 'w', 'ne', 'se', 'sw', 'nw'];

interface Props {
  title?: string;
  handlers(edge: Edge): HTMLAttributes<HTMLElement>;
}

/** Along the edges and corners of what holds them: there it is pulled larger. */
export const ResizeEdges = ({ title, handlers }: Props) =>
  EDGES.map((edge) => <i key={edge} data-edge={edge} title={title} {...handlers(edge)} />);
