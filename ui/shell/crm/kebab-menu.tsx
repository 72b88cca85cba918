/*
 * A three-dot button opens a menu of the given items; the menu passes its trigger props on to the
 * button.
 */
import { EllipsisVertical } from 'lucide-react';
import { IconButton } from '../../kit/controls.tsx';
import { Menu, type MenuItem } from '../../kit/menu.tsx';

export const KebabMenu = ({ items }: { items: readonly MenuItem[] }) => (
  <Menu
    label="More"
    align="end"
    items={items}
    trigger={(trigger) => (
      <IconButton label="More" {...trigger}>
        <EllipsisVertical aria-hidden="true" />
      </IconButton>
    )}
  />
);
