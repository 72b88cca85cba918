import { X } from 'lucide-react';
import type { ComponentProps } from 'react';
import { IconButton } from './controls.tsx';

type Props = Omit<ComponentProps<typeof IconButton>, 'onClick' | 'children'> & {
  onRemove: () => void;
};

/**
 * Takes its row out of a list. The next row moves up under the pointer: the second half of a
 * double-click would take that one too.
 */
export const RemoveButton = ({ onRemove, ...rest }: Props) => (
  <IconButton
    {...rest}
    onClick={(event) => {
      // The row itself was not clicked.
      event.stopPropagation();
      if (event.detail < 2) onRemove();
    }}
  >
    <X aria-hidden="true" />
  </IconButton>
);
