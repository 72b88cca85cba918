/*
 * Takes in films that were finished elsewhere, in two steps. The upload route answers with a URL
 * to put the film at, or with `complete: true` if this revision is already stored; the complete
 * route then removes the other revisions of the job.
 */
import { refuse } from '../../requests/refusal.ts';
import type { Call, Route } from '../../requests/router.ts';
import type { House } from '../film-kind.ts';

const REVISION = /^[0-9a-f]{64}$/;

/** Films with speeches are put together by the application; the newest of each job is kept here. */
export const finishedFilmRoutes = ({ files, jobs }: House): Route[] => {
  const placeOf = ({ account, params, query }: Call) => {
    const { id } = jobs.owned(params.id, account);
    const revision = query.get('revision') ?? '';
    // The revision becomes part of a storage key, so nothing but lowercase hexadecimal digits
    // passes, and no slash or dot.
    if (!REVISION.test(revision)) refuse(400, '"revision" must be 64 hexadecimal digits.');
    const folder = `jobs/${id}/documentary`;
    return { folder, name: `${revision}.mp4`, key: `${folder}/${revision}.mp4` };
  };

  return [
    {
      method: 'POST',
      path: '/documentary/films/:id/upload',
      answer: async (call) => {
        const { key } = placeOf(call);
        return (await files.exists(key))
          ? { complete: true }
          : { complete: false, url: files.putUrl(key) };
      },
    },
    {
      method: 'POST',
      path: '/documentary/films/:id/complete',
      answer: async (call) => {
        const { folder, name, key } = placeOf(call);
        // Checked before anything is removed: otherwise a film that never arrived would cost the
        // job its earlier one.
        if (!(await files.exists(key))) refuse(409, 'The film has not arrived yet.');
        const earlier = (await files.names(folder)).filter((other) => other !== name);
        await Promise.all(earlier.map((other) => files.remove(`${folder}/${other}`)));
        return { ok: true };
      },
    },
  ];
};
