/*
 * Connects the documentary controls to the flow's stores: one component offers the choice of sound
 * type, the other the script editor, and both work on the same stored script. The editor's module
 * is split off and asked for early, while the choice is on screen. All of it reads the flow's
 * context, which throws when it is drawn outside the flow.
 */
import { lazy, Suspense, useEffect } from 'react';
import { useStore } from 'zustand';
import { DocumentaryTogglePreview } from '../../documentary/sound/documentary-toggle-preview.tsx';
import { useFilm, useFlow } from '../flow/context.ts';

/** Where a film's speech is chosen and written, on the steps that lead to the film. */

const loadEditor = () => import('../../documentary/script/documentary-sidebar.tsx');
/**
 * `lazy` needs a default export and the sidebar is a named one. Going through `loadEditor` means
 * that a module fetched in idle time is not fetched again.
 */
const DocumentarySidebar = lazy(async () => ({ default: (await loadEditor()).DocumentarySidebar }));

/** On the Footage step. */
export const SpeechChoice = () => {
  const { script, sound } = useFlow().documentary;
  const { answer, enabled, types } = useStore(sound.availability.state);
  useEffect(() => {
    // The next steps need it at once.
    const idle = requestIdleCallback(() => void loadEditor());
    // Leaving before the browser was idle drops the early load; the editor is then fetched when it
    // is first drawn.
    return () => cancelIdleCallback(idle);
  }, []);
  return (
    <DocumentaryTogglePreview
      script={script}
      enabled={enabled}
      availableTypes={types}
      answer={answer}
    />
  );
};

const Editor = ({ visible }: { visible: boolean }) => {
  const { documentary, preferences } = useFlow();
  const { script, sound, error, retry } = documentary;
  const wishes = useStore(preferences.shown());
  const types = useStore(script.state, (state) => state.types);
  // Map and status follow from these too.
  useStore(sound.recorders.state);
  // Both results are dropped: the calls only make this draw again, since `useFilm` listens to the
  // film alone.
  useStore(sound.outlook);
  return (
    <DocumentarySidebar
      stored={script}
      visible={visible}
      types={types}
      soundEnabled={types.length > 0}
      files={useFilm(({ files }) => files)}
      map={useFilm(sound.sourceMap)}
      status={useFilm(sound.status)}
      gateError={useStore(error)}
      onStatus={sound.noteScript}
      onOpen={(editor) => documentary.editor.setState(editor, true)}
      onRetry={retry}
      pointed={useStore(documentary.pointed)}
      preferences={{ ...wishes, results: useFilm(preferences.reports) }}
      onPreferencesChange={(change) => preferences.write({ ...preferences.read(), ...change })}
    >
      {null}
    </DocumentarySidebar>
  );
};

/** On the Tag step, below its page. */
export const SpeechEditor = (props: { visible: boolean }) => {
  const isLoaded = useStore(useFlow().documentary.script.loaded);
  // While the module is on its way nothing shows, as there is no fallback.
  return <Suspense>{isLoaded && <Editor {...props} />}</Suspense>;
};
