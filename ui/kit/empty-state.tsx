import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';

interface Props {
  icon?: LucideIcon;
  title: string;
  /** One sentence. */
  children?: ReactNode;
  /** One button. */
  action?: ReactNode;
  /** The screen shows nothing else. */
  alone?: boolean;
  role?: 'alert';
}

/** Stands where there is nothing to show yet. */
export const EmptyState = ({ icon: Icon, title, children, action, alone = false, role }: Props) => (
  <div className="ui-empty" data-alone={alone} role={role}>
    {Icon && <Icon aria-hidden="true" />}
    <h1>{title}</h1>
    {children && <p>{children}</p>}
    {action}
  </div>
);
