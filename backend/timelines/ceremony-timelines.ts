/*
 * Answers three channels, one for each editor, that open a ceremony's timeline. Each first turns
 * the given path into the customer's copy and then hands that file to the editor's own way of
 * opening. They differ in their answers: Premiere gives a plain boolean, the other two a result
 * with details.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { errorCode, errorMessage } from '../../common/coded-error.ts';
import type { Feature } from '../channels.ts';
import { customerDeliveryPath } from '../deliveries/customer-delivery.ts';
import {
  findPremiereApp,
  launchApplication,
  openInFinalCut,
} from './editors/editor-applications.ts';
import { runResolveImport } from './editors/resolve-import.ts';

const MISSING = 'no fcpxml';

/** Opens the timelines that a ceremony was made with, under the names that its user may see. */
export const ceremonyTimelineChannels: Feature = (app) => {
  const { userData, applications } = app.folders;
  const publicPath = (path: string) => customerDeliveryPath(path, join(userData, 'exports'));
  return {
    'zaze-open-premiere': async (_caller, path) => {
      const file = await publicPath(path);
      // Nobody would hear that the editor found nothing to open.
      if (!existsSync(file)) return false;
      const application = await findPremiereApp(applications);
      // Without Premiere the system opens the file with whatever it has for it; an empty string
      // means that this worked, any other text is an error.
      if (!application) return (await app.desktop.openPath(file)) === '';
      launchApplication(application, file);
      return true;
    },
    'zaze-open-resolve': async (_caller, request) => {
      const { xmlPath, reviewedIndexes, reviewMarkers, label = 'Ceremony' } = request;
      // The time sets repeated imports apart, and its colons become full stops: 14:05:09 gives
      // "Ceremony 14.05.09".
      const time = new Date().toLocaleTimeString('en-GB').replaceAll(':', '.');
      return runResolveImport(app, {
        xmlPath: await publicPath(xmlPath),
        timelineName: `${label} ${time}`,
        flagged: reviewedIndexes,
        markers: reviewMarkers,
      });
    },
    'zaze-open-fcp': async (_caller, path) => {
      try {
        // An empty or absent path skips the lookup and is answered like a file that is gone.
        const file = path && (await publicPath(path));
        if (!file || !existsSync(file)) return { ok: false, error: MISSING };
        return await openInFinalCut(app, file);
      } catch (error) {
        // Its whole folder may be gone.
        return { ok: false, error: errorCode(error) === 'ENOENT' ? MISSING : errorMessage(error) };
      }
    },
  };
};
