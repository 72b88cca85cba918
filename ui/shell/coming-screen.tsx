import type { LucideIcon } from 'lucide-react';
import { Button } from '../kit/controls.tsx';
import { showView } from './view.ts';

/** Stands where a screen is still to come. */
export const ComingScreen = ({
  icon: Icon,
  name,
  children,
}: {
  icon: LucideIcon;
  name: string;
  children: string;
}) => (
  <div className="ui-empty app-message">
    <Icon aria-hidden="true" />
    <h1>{name}</h1>
    <p>{children}</p>
    <Button onClick={() => showView('projects')}>Show projects</Button>
  </div>
);
