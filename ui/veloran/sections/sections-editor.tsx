/*
 * Lists the film's sections with their times and lets the user remove them or add presets.
 * Sections are read from the film's store, and each change goes out as a whole new list through
 * cutMap.changeSections. Going on takes at least one section and a finished analysis of the music.
 */
import { useStore } from 'zustand';
import { Button } from '../../kit/controls.tsx';
import { PageHead } from '../../kit/page-head.tsx';
import { formatMinutesSeconds } from '../../shared/format.ts';
import { useFilm, useFlow } from '../flow/context.ts';
import { insertSection, removeSection, sectionPresetList } from '../model/sections.ts';
import { musicLength } from '../model/song-lengths.ts';

export const SectionsEditor = () => {
  const { film, cutMap, music, steps } = useFlow();
  const sections = useFilm((state) => state.sections);
  const analysisState = useFilm((state) => state.analysisState);
  const analysisError = useStore(music.state, (state) => state.analysisError);

  const add = (preset: (typeof sectionPresetList)[number]) => {
    // Read at the moment of the click, so the length fits the songs the film has then.
    const length = musicLength(film.getState().songs);
    // This one preset is stored under another id than its own; the rest keep theirs.
    const id = preset.id === 'outside_photoshoot' ? 'outdoor' : preset.id;
    const section = { id, label: preset.title, color: preset.color, start: 0, end: length };
    const last = sections.at(-1);
    // Half-way through the last section: one from 40 to 60 gives 50. Without sections it is 0.
    const middle = last ? (Number(last.start) + Number(last.end)) / 2 : 0;
    cutMap.changeSections(insertSection(sections, sections.length, section, middle));
  };

  return (
    <div className="vel-page">
      <PageHead
        title="Shape the story"
        line={analysisError || (analysisState === 'running' ? 'Listening to the music…' : ' ')}
      >
        <Button
          kind="primary"
          size="large"
          disabled={sections.length === 0 || analysisState !== 'done'}
          onClick={steps.next}
        >
          Continue
        </Button>
      </PageHead>
      {sections.map(({ id, label, start, end }, index) => (
        <p key={id}>
          {label} · {formatMinutesSeconds(start)} – {formatMinutesSeconds(end)}{' '}
          <Button
            size="small"
            onClick={() => cutMap.changeSections(removeSection(sections, index))}
          >
            Remove
          </Button>
        </p>
      ))}
      {sectionPresetList.map((preset) => (
        <Button key={preset.id} onClick={() => add(preset)}>
          Add {preset.title}
        </Button>
      ))}
    </div>
  );
};
