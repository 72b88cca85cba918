import { uploadFileToPresignedUrl } from '../../projects/uploads/presigned-upload.ts';
import { request } from '../../service/request.ts';
import { SILENCE_LIMIT_MS, whileHeard } from '../../service/time-limit.ts';

/** Every render has a path of its own. */
const revisionOf = async (filmPath: string): Promise<string> => {
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(filmPath));
  return Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, '0')).join('');
};

const post = <Reply>(path: string): Promise<Reply> =>
  whileHeard(SILENCE_LIMIT_MS, (line) => request<Reply>(path, { method: 'POST', ...line }));

/** Gives the service a film with a documentary, unless it has that very film. */
export const uploadDocumentaryFilm = async (
  jobId: string,
  filmPath: string,
  onProgress?: (pct: number) => void,
): Promise<void> => {
  const film = `/documentary/films/${encodeURIComponent(jobId)}`;
  const query = `?revision=${await revisionOf(filmPath)}`;
  const place = await post<{ complete?: boolean; url: string }>(`${film}/upload${query}`);
  if (place.complete) return;
  await uploadFileToPresignedUrl(place.url, filmPath, 'video/mp4', onProgress);
  await post(`${film}/complete${query}`);
};
