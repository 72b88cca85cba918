/*
 * Shows the export button with its menu, in which each entry starts one kind of export. The
 * entries are a fixed table, and each is given a handler that passes its kind to the exporter
 * together with the studio. The store's isExporting turns the button's icon into a spinner and
 * sets its disabled flag.
 */
import { Clapperboard, Film, Save, Share } from 'lucide-react';
import { Button, Spinner } from '../../ui/kit/controls.tsx';
import { Menu, type MenuItem } from '../../ui/kit/menu.tsx';
import { useStudio, useStudioState } from '../context.ts';
import { type ExportKind, exportStudioEdit } from '../export-film.ts';

/**
 * Listed in the order of the menu. startsGroup divides it in three: rendered films, opening in an
 * editor, saving a timeline.
 */
const ENTRIES: (Omit<MenuItem, 'onSelect'> & { kind: ExportKind })[] = [
  { kind: '1080p', label: 'Export film · 1080p', hint: 'recommended', icon: Film },
  { kind: '4k', label: 'Export film · 4K', icon: Film },
  { kind: '720p', label: 'Export film · 720p', hint: 'fast', icon: Film },
  { kind: 'premiere', label: 'Open in Premiere Pro', icon: Clapperboard, startsGroup: true },
  { kind: 'davinci', label: 'Open in DaVinci Resolve', icon: Clapperboard },
  {
    ...{ kind: 'xmeml', label: 'Save timeline XML…', hint: 'Premiere' },
    ...{ icon: Save, startsGroup: true },
  },
  { kind: 'fcpxml', label: 'Save timeline FCPXML…', hint: 'Resolve / FCP', icon: Save },
];

export const ExportMenu = ({ disabled }: { disabled: boolean }) => {
  const studio = useStudio();
  const isExporting = useStudioState((state) => state.isExporting);
  const items = ENTRIES.map(({ kind, ...entry }) => ({
    ...entry,
    // The result is dropped, so a click does not wait for the export.
    onSelect: () => void exportStudioEdit(studio, kind),
  }));
  return (
    <Menu
      label="Export"
      align="end"
      items={items}
      trigger={(props) => (
        <Button
          kind="primary"
          size="small"
          title={disabled ? 'Add footage before exporting' : 'Export film'}
          disabled={disabled || isExporting}
          {...props}
        >
          {isExporting ? <Spinner label="Exporting" /> : <Share aria-hidden="true" />}
          Export
        </Button>
      )}
    />
  );
};
