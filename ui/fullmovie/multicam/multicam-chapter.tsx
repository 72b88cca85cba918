/*
 * Builds the working multicam for a chapter, or for the movie's own ceremony, and keeps it alive
 * while its panel is shown or hidden. Both exported components differ in the host they create and
 * in the texts and options they give the panel. Working creates the multicam once, opens it on
 * mount, closes it on unmount and passes it down by context, from which the panel and the footage
 * notice read it.
 */
import { type ReactNode, useEffect, useMemo, useState } from 'react';
import { useStore } from 'zustand';
import { notedFiles } from '../../../common/media/source.ts';
import { KeepAlivePanel } from '../../kit/keep-alive-panel.tsx';
import { useProjectsAndJobs } from '../../projects/jobs/projects-and-jobs.ts';
import { ExistingProjectNotice } from '../../veloran/footage/existing-project-notice.tsx';
import { useMovie } from '../context.ts';
import { isReceptionOrPartyChapter } from '../model/chapters.ts';
import { CEREMONY_TEXTS, chapterStatusTexts } from '../model/status-texts.ts';
import type { PanelProps } from '../screen/chapter-panel.tsx';
import { MulticamContext, useMulticam } from './context.ts';
import { ceremonyHost, chapterHost } from './host.ts';
import { createMulticam, type Multicam } from './multicam.ts';
import { MulticamPanel } from './multicam-panel.tsx';

/** Footage that another saved project has already. */
const KnownFootage = () => {
  const { projectId, isReopened, openProject, record } = useMovie();
  const { setup } = useMulticam();
  const paths = useStore(setup.state, ({ importedPaths }) => importedPaths);
  const sources = useStore(record, (movie) => movie.sources);
  // Until it is known whose they are, they may be another card's.
  const files = useMemo(() => {
    // Only files imported in this setup are compared with other projects, and only those that have
    // a note in the movie's sources; a path without a note stays out until it gets one.
    const imported = new Set(paths);
    return notedFiles(sources).filter(({ path }) => imported.has(path));
  }, [sources, paths]);
  const projects = useProjectsAndJobs((lists) => lists.projects);
  return (
    <ExistingProjectNotice
      files={files}
      projects={projects}
      currentProjectId={projectId}
      isNewProject={!isReopened}
      onOpen={openProject && (({ id }) => id && void openProject(id))}
    />
  );
};

interface WorkingProps {
  /**
   * Called when the component mounts; a new function given by a later render is ignored.
   */
  create: () => Multicam;
  visible: boolean;
  children: ReactNode;
}

/** Works for as long as the component is there, seen or not; its page comes with the card. */
const Working = ({ create, visible, children }: WorkingProps) => {
  // The initializer form of useState keeps one multicam through all renders, although the parents
  // pass a new arrow function each time. A different movie or chapter id therefore takes effect
  // only with a new mount.
  const [multicam] = useState(create);
  // open returns its own closing function, which React runs as the cleanup on unmount.
  useEffect(() => multicam.open(), [multicam]);
  // Tells the exports whether their card is in view, since a failure is reported elsewhere when it
  // is not. The cleanup says false, so an unmounted card does not go on counting as seen.
  useEffect(() => {
    multicam.exports.see(visible);
    return () => multicam.exports.see(false);
  }, [multicam, visible]);
  return (
    <MulticamContext value={multicam}>
      <KeepAlivePanel visible={visible} running={false}>
        {children}
      </KeepAlivePanel>
    </MulticamContext>
  );
};

/** A chapter that is cut from its own cameras. */
export const MulticamChapter = ({ chapter, visible }: PanelProps) => {
  const movie = useMovie();
  const { id, engine, name } = chapter;
  // A multicam chapter borrows the ceremony's texts and puts its own name into two of them:
  // "Party" gives "Party is ready" and "New party". An empty or absent name turns the second into
  // "New chapter".
  const copy =
    engine === 'multicam'
      ? {
          ...CEREMONY_TEXTS,
          ready: `${name} is ready`,
          reset: `New ${name?.toLowerCase() || 'chapter'}`,
        }
      : chapterStatusTexts(chapter);
  // The id counts as well as the engine: a chapter 'party' cut by the 'multicam' engine has the
  // ceremony's texts, yet its untagged files are taken as party footage.
  const isParty = id === 'party' || engine !== 'multicam';
  return (
    <Working create={() => createMulticam(chapterHost(movie, id))} visible={visible}>
      <MulticamPanel
        copy={copy}
        showCamerasLabel={!isReceptionOrPartyChapter(chapter)}
        defaultSection={isParty ? 'party' : 'ceremony'}
      />
    </Working>
  );
};

/** The movie's own ceremony. */
export const CeremonyChapter = ({ chapter, visible }: PanelProps) => {
  const movie = useMovie();
  return (
    <Working create={() => createMulticam(ceremonyHost(movie, chapter.id))} visible={visible}>
      <MulticamPanel copy={CEREMONY_TEXTS} projectNotice={<KnownFootage />} />
    </Working>
  );
};
