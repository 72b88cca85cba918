/*
 * Shows one piece of advice on the board, the first that applies: files that are offline, then
 * sections short of shots, then general tips. The first two have the status role, so assistive
 * technology can announce them when they appear.
 */
import { ThumbsDown } from 'lucide-react';
import { sectionDisplayLabel } from '../film/model/sections.ts';
import { RelinkButton } from '../media/relink-button.tsx';
import { counted } from '../shared/format.ts';
import { useFilm, useShownFilm } from './context.ts';
import { useLostFiles } from './lost-files.ts';
import type { ShownFilm } from './shown-film.ts';

/**
 * Puts the label of a section before 'needs 1 more shot.' if it is the only one short. Two
 * sections that lack three shots in all give '2 sections need 3 more shots.'
 */
const neededShots = ({ missing, clusters }: ShownFilm): string => {
  const { total, sections } = missing;
  const only = clusters.find(({ id }) => id === sections[0]?.sectionId);
  const needing =
    sections.length === 1 && only
      ? `${sectionDisplayLabel(only)} needs`
      : `${sections.length} sections need`;
  return `${needing} ${total} more ${total === 1 ? 'shot' : 'shots'}.`;
};

/** What to do on the board, or first of all. */
export const Hints = ({ onAdjustSections }: { onAdjustSections: () => void }) => {
  // All hooks run before the first return, as React needs them in the same order at each render.
  const lost = useLostFiles();
  const film = useShownFilm((shown) => shown);
  // Counts the film's sections, not those short of shots: one short section among several is still
  // 'this section'.
  const isOnlySection = useFilm(({ sections }) => sections.length === 1);
  const short = film.missing.sections.length === 1 ? 'this section' : 'these sections';
  if (lost.length > 0)
    return (
      <p className="vel-hints" role="status">
        <span>
          {counted(lost.length, 'file')} {lost.length === 1 ? 'is' : 'are'} offline. Connect the
          drive with the original files. <RelinkButton files={lost} />
        </span>
      </p>
    );
  if (film.missing.total > 0)
    return (
      <p className="vel-hints" role="status">
        <span>{neededShots(film)}</span>
        <span>
          Add reserves or clips from Storage, or{' '}
          <button type="button" onClick={onAdjustSections}>
            shorten {isOnlySection ? 'the music' : short}
          </button>
          .
        </span>
      </p>
    );
  return (
    <p className="vel-hints">
      <span>
        Tap <ThumbsDown role="img" aria-label="👎" /> on bad shots and help Tovix learn your style
      </span>
      <span className="caps">CLICK TO SWAP · DRAG TO REPLACE · GENERATE TO APPLY</span>
    </p>
  );
};
