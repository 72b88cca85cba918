/*
 * A placeholder that draws an empty state from the given icon, name and text, with one button that
 * leads back to the projects view.
 */
import type { LucideIcon } from 'lucide-react';
import { Button } from '../kit/controls.tsx';
import { EmptyState } from '../kit/empty-state.tsx';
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
  <EmptyState
    alone
    icon={Icon}
    title={name}
    action={<Button onClick={() => showView('projects')}>Show projects</Button>}
  >
    {children}
  </EmptyState>
);
