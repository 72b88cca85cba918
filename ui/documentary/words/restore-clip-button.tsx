/*
 * Wraps an icon button so that its callers decide only about the click and whether it is disabled.
 */
import { RotateCcw } from 'lucide-react';
import { IconButton } from '../../kit/controls.tsx';

interface Props {
  onClick: () => void;
  disabled?: boolean;
}

export const RestoreClipButton = (props: Props) => (
  <IconButton size="small" label="Restore" aria-label="Restore clip" {...props}>
    <RotateCcw aria-hidden="true" />
  </IconButton>
);
