/*
 * Lists the project's shots, narrowed by a search and a filter that live in this component alone.
 * The shots, the previewed one and the wish to replace come from the store, while the given edit
 * tells which files the film uses already. Each tile gets the studio's own handlers for picking
 * and adding, so no change to the film is made here.
 */
import './media-panel.css';
import { Film, Search } from 'lucide-react';
import { useMemo, useState } from 'react';
import { Choice } from '../../ui/kit/choice.tsx';
import { useStudio, useStudioState } from '../context.ts';
import type { StudioEdit } from '../model/edit.ts';
import { SHOT_FILTERS, type ShotFilter, shownShots } from '../model/shots.ts';
import { ShotTile } from './shot-tile.tsx';

/** The project's footage, to look at and to take into the film. */
export const MediaPanel = ({ edit }: { edit: StudioEdit }) => {
  const { pickShot, addShot } = useStudio();
  const shots = useStudioState((state) => state.shots);
  const previewed = useStudioState((state) => state.previewed);
  // The flag counts only together with a selected clip, as there is nothing to swap a shot into
  // otherwise; the tiles then say Preview.
  const isReplacing = useStudioState((state) => state.isReplacing && state.selectedId !== null);
  const [search, setSearch] = useState('');
  const [filter, setFilter] = useState<ShotFilter>('all');
  // Holds files, not clips, so a file that two clips use is in it once. It stays the same object
  // until the clips change, which the list below relies on to skip its work.
  const used = useMemo(() => new Set(edit.clips.map(({ file }) => file)), [edit.clips]);
  const shown = useMemo(
    () => shownShots(shots, { filter, search, used }),
    [shots, filter, search, used],
  );
  // The number in the heading is that of all shots, whatever the search and the filter leave.
  return (
    <aside className="studio-media">
      <header>
        <h2>Wedding footage</h2>
        <span>{shots.length}</span>
      </header>
      <div className="studio-search">
        <Search aria-hidden="true" />
        <input
          className="ui-input"
          placeholder="Search shots…"
          aria-label="Search shots"
          spellCheck={false}
          value={search}
          onChange={(event) => setSearch(event.target.value)}
        />
      </div>
      <Choice
        label="Shown shots"
        size="small"
        options={SHOT_FILTERS}
        chosen={filter}
        onChoose={setFilter}
      />
      {isReplacing && <p className="studio-banner">Click a shot to swap it in</p>}
      {shown.length === 0 ? (
        <p className="studio-no-shots">
          <Film aria-hidden="true" />
          No shots{search && ' match'}
        </p>
      ) : (
        <div className="studio-shots" data-poster-scroll-root>
          {shown.map((shot) => (
            <ShotTile
              key={shot.id}
              shot={shot}
              inFilm={used.has(shot.path)}
              previewed={shot.path === previewed?.path}
              action={isReplacing ? 'Swap in' : 'Preview'}
              onPick={pickShot}
              onAdd={addShot}
            />
          ))}
        </div>
      )}
    </aside>
  );
};
