import { ChevronDown } from 'lucide-react';
import { Button } from '../../kit/controls.tsx';
import { Menu, type MenuItem } from '../../kit/menu.tsx';
import type { ChapterEditor } from '../model/hand-over.ts';

const EDITORS: { label: string; editor: ChapterEditor }[] = [
  { label: 'Premiere Pro', editor: 'premiere' },
  { label: 'DaVinci Resolve', editor: 'resolve' },
  { label: 'Final Cut Pro', editor: 'fcp' },
];

export const editorItems = (onChoose: (editor: ChapterEditor) => void): MenuItem[] =>
  EDITORS.map(({ label, editor }) => ({ label, onSelect: () => onChoose(editor) }));

interface Props {
  onChoose: (editor: ChapterEditor) => void;
  disabled?: boolean;
  /** The timeline is being written for the editor that was chosen. */
  isBuilding?: boolean;
  /** 0 to 100; nothing where it takes a moment. */
  pct?: number;
  size?: 'large';
  /** Offered once the timeline has told how far it is. */
  onCancel?: () => void;
}

/** Hands a film to an editor, as a timeline. */
export const EditorMenu = ({ onChoose, disabled, isBuilding, pct, size, onCancel }: Props) => (
  <>
    {isBuilding && Boolean(pct) && onCancel && (
      <Button kind="quiet" onClick={onCancel}>
        Cancel timeline
      </Button>
    )}
    <Menu
      label="Editors"
      align="end"
      items={editorItems(onChoose)}
      trigger={(props) => (
        <Button size={size} disabled={disabled || isBuilding} {...props}>
          {isBuilding ? `Building timeline…${pct ? ` ${pct}%` : ''}` : 'Open in'}
          {!isBuilding && <ChevronDown aria-hidden="true" />}
        </Button>
      )}
    />
  </>
);
