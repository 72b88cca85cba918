/*
 * Opens a cloud page whose bridge answers project calls from a map in memory, so that a test can
 * read what was saved. The test's own methods are spread last and replace these answers.
 */
import { vi } from 'vitest';
import type { DesktopBridge } from '../../common/bridge/table.ts';
import type { LegacyProject } from '../../common/projects/legacy-project.ts';
import { useMediaPool } from '../../ui/mediapool/project.ts';
import { clearRun } from '../../ui/mediapool/run.ts';
import { useProjectsAndJobs } from '../../ui/projects/jobs/projects-and-jobs.ts';
import { type CloudPage, openCloudPage } from './cloud-page.ts';

export interface MediaPoolPage extends CloudPage {
  /** The stored projects as a start of the application would find them. */
  disk: Map<string, LegacyProject>;
}

/** A signed-in page without an open project, whose media-pool projects are kept in memory. */
export const openMediaPoolPage = (methods: Partial<DesktopBridge> = {}): MediaPoolPage => {
  const disk = new Map<string, LegacyProject>();
  const page = openCloudPage({
    saveProject: async (id, project) => {
      // The round trip through JSON keeps a separate copy: later changes to the project do not
      // reach the map, and fields that are undefined are dropped.
      disk.set(id, JSON.parse(JSON.stringify(project)));
      return true;
    },
    listProjects: async () => [...disk].map(([id, project]) => ({ ...project, id })),
    checkFilesExist: async (paths) => paths.map(() => true),
    getVideoDuration: async () => null,
    cancelPipeline: async () => false,
    onRenderProgress: () => () => {},
    ...methods,
  });
  Object.assign(window, { addEventListener: vi.fn(), removeEventListener: vi.fn() });
  // These stores outlive a single test, so what an earlier one left in them is reset.
  useProjectsAndJobs.setState(useProjectsAndJobs.getInitialState());
  useMediaPool.setState(useMediaPool.getInitialState());
  clearRun();
  return Object.assign(page, { disk });
};
