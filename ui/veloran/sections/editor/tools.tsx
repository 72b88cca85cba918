/*
 * Shows the play button with its clock, the line for errors and the button that adds a section.
 * Each part subscribes to just the values it shows, from the player's store, the given props or
 * the view, so playback does not render the whole row again. A chosen section goes to
 * `editor.edits` together with the playhead of that moment.
 */
import { Plus } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { pickerId, type SectionChoice } from '../../../film/model/section-choice.ts';
import { sectionColor } from '../../../film/model/sections.ts';
import { Button } from '../../../kit/controls.tsx';
import { PlayButton } from '../../../kit/play-button.tsx';
import { formatMinutesSeconds } from '../../../shared/format.ts';
import { SectionPicker } from '../section-picker.tsx';
import { useEditor, useGiven, useView } from './context.ts';
import { musicReadiness } from './given.ts';

const Playback = () => {
  const { player } = useEditor();
  const disabled = useGiven((given) => given.disabled === true);
  const playing = useStore(player.state, (state) => state.playing);
  const hasSong = useStore(player.state, (state) => state.source !== '');
  // The selector answers the finished text, not the number: the playhead changes with each frame
  // of playback, but this renders only when the text does.
  const clock = useStore(player.state, (state) => formatMinutesSeconds(state.playhead));
  // Null unless the song is trimmed here, and then no total is shown. During a trim drag it is the
  // dragged cut, so from 20 to 80 the total reads as 60 seconds before anything is dropped.
  const cut = useView((view) => view.cut());
  return (
    <>
      <PlayButton
        playing={playing}
        data-song-play
        aria-label={playing ? 'Pause song' : 'Play song'}
        title="Play / Pause (Space)"
        disabled={disabled || !hasSong}
        onClick={player.toggle}
      />
      <div className="sections-clock">
        {clock}
        {cut && <span> / {formatMinutesSeconds(cut.end - cut.start)}</span>}
      </div>
    </>
  );
};

const Message = () => {
  const { player } = useEditor();
  const songError = useStore(player.state, (state) => state.error);
  const relink = useGiven(({ onRelinkSong }) => onRelinkSong);
  const otherError = useGiven((given) => {
    const { analysisError, contractError = '' } = given;
    // A contract error shows only while the analysis has not failed; a failed analysis comes
    // first, with a standard text where its own is empty.
    if (musicReadiness(given) !== 'failed') return contractError;
    return analysisError || 'We couldn’t analyze this song. Try again.';
  });
  // The player's error hides the others, and only it brings the relink button, as that helps with
  // the song file and not with the analysis.
  const text = songError || otherError;
  return (
    <p className="sections-message" role="alert">
      {text}
      {songError && relink && (
        <Button size="small" onClick={relink}>
          Relink song
        </Button>
      )}
    </p>
  );
};

const AddSection = () => {
  const editor = useEditor();
  const [anchor, setAnchor] = useState<DOMRect | null>(null);
  // A ref, since setting it need not render anything. It tells a picker closed after a choice from
  // one that was dismissed, where the focus stays with the button.
  const wasAdded = useRef(false);
  const sections = useGiven((given) => given.sections);
  const most = useGiven((given) => given.maxSections ?? Number.POSITIVE_INFINITY);
  const embedded = useGiven((given) => given.embedded === true);
  const disabled = useGiven((given) => given.disabled === true);
  const projectSections = useGiven((given) => given.projectSections);
  const isFull = sections.length >= most;
  // Disabling the editor closes the picker but keeps the anchor, so the picker is open again once
  // the editor is enabled.
  const open = anchor !== null && !disabled;

  // The dialog hands the focus back to its button first.
  useEffect(() => {
    if (open || !wasAdded.current) return;
    wasAdded.current = false;
    editor.focus();
  }, [open, editor]);

  const add = (choice: SectionChoice) => {
    // Read when the choice is made instead of subscribed to, which would render the button and
    // picker at each frame of playback.
    editor.edits.add(choice, editor.player.state.getState().playhead);
    wasAdded.current = true;
  };

  return (
    <>
      <Button
        disabled={disabled || isFull}
        title={isFull ? `Up to ${most} sections` : undefined}
        onClick={({ currentTarget }) => setAnchor(currentTarget.getBoundingClientRect())}
      >
        <Plus aria-hidden="true" />
        Add section
      </Button>
      <SectionPicker
        open={open}
        compact={embedded}
        allowNewSection={!embedded}
        anchor={anchor}
        projectSections={projectSections}
        existingTypes={sections.map(({ id }) => pickerId(id))}
        usedColors={sections.map(({ id, color }, index) => color || sectionColor(id, index))}
        onSelect={add}
        onClose={() => setAnchor(null)}
      />
    </>
  );
};

export const Tools = () => (
  <div className="sections-tools">
    <Playback />
    <Message />
    <AddSection />
  </div>
);
