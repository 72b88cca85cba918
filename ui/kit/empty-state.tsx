import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';

interface Props {
  icon?: LucideIcon;
  title: string;
  /** One sentence. */
  children?: ReactNode;
  /** One button. */
  action?: ReactNode;
  /** It is all that its screen shows. */
  alone?: boolean;
}

/** Stands where there is nothing to show yet. */
export const EmptyState = ({ icon: Icon, title, children, action, alone = false }: Props) => (
  <div className={`ui-empty ${alone ? 'app-message' : ''}`}>
    {Icon && <Icon aria-hidden="true" />}
    <h1>{title}</h1>
    {children && <p>{children}</p>}
    {action}
  </div>
);
