/*
 * Puts the editor's parts together around one editor object, which is made once per mount and
 * handed down by context. New props go to that object after each render, and the parts read them
 * back through hooks instead of getting them as props. The page head is left out when the editor
 * is embedded.
 */
import './sections-editor.css';
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { Button } from '../../../kit/controls.tsx';
import { PageHead } from '../../../kit/page-head.tsx';
import { EditorContext, useDrag, useEditor, useGiven } from './context.ts';
import { createEditor } from './editor.ts';
import { type MusicReadiness, musicReadiness, type SectionsEditorProps } from './given.ts';
import { BoundaryPreview, Rail } from './rail.tsx';
import { Tools } from './tools.tsx';
import { Wave } from './wave.tsx';

const MAIN_BUTTON: Record<MusicReadiness, string> = {
  missing: 'Song unavailable',
  failed: 'Try again',
  waiting: 'Analyzing your song…',
  ready: 'Continue',
};

const Head = () => {
  const readiness = useGiven(musicReadiness);
  // Building turns the button off whatever the readiness, also where it would offer another try,
  // but the text speaks of it only when the music is ready.
  const isBuilding = useGiven(({ contractState }) => contractState === 'building');
  const onContinue = useGiven((given) => given.onContinue);
  const onRetry = useGiven((given) => given.onRetryAnalysis);
  return (
    <PageHead title="Shape the highlights" line="Set where each part of the story begins and ends.">
      <Button
        kind="primary"
        size="large"
        disabled={isBuilding || readiness === 'missing' || readiness === 'waiting'}
        onClick={readiness === 'failed' ? onRetry : onContinue}
      >
        {readiness === 'ready' && isBuilding ? 'Preparing your story…' : MAIN_BUTTON[readiness]}
      </Button>
    </PageHead>
  );
};

/**
 * `player.attach` serves as a ref that answers its own cleanup. It has to stay the same function
 * between renders: a new one would make React let go of the element, which pauses the song.
 */
const SongPlayer = () => {
  const { player } = useEditor();
  // An audio element takes an empty `src` for a failed load, so the attribute is left out until
  // there is a source.
  const source = useStore(player.state, (state) => state.source);
  // biome-ignore lint/a11y/useMediaCaption: music has no words to read
  return <audio ref={player.attach} src={source || undefined} preload="auto" hidden />;
};

const Song = () => {
  const drag = useDrag();
  return (
    <div className="sections-song" data-drag={drag?.kind}>
      <Wave />
      <Rail />
      <BoundaryPreview />
    </div>
  );
};

/** Lays the parts of the wedding day over the song. */
export const SectionsEditor = (given: SectionsEditorProps) => {
  // Only the first render's props are used here; a plain call would make a new editor, with a new
  // player, at each render.
  const [editor] = useState(() => createEditor(given));
  const root = useRef<HTMLDivElement>(null);

  // Without a dependency list on purpose of order and freshness: it runs after each render and
  // before the effect below, so `open` finds the current props taken.
  useLayoutEffect(() => editor.take(given));
  useEffect(() => (root.current ? editor.open(root.current) : undefined), [editor]);

  return (
    <EditorContext value={editor}>
      <div
        ref={root}
        className="sections-page"
        data-embedded={given.embedded === true}
        tabIndex={-1}
      >
        {!given.embedded && <Head />}
        <Song />
        <Tools />
        <SongPlayer />
      </div>
    </EditorContext>
  );
};
