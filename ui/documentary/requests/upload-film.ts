import { uploadFileToPresignedUrl } from '../../projects/uploads/presigned-upload.ts';
import { requestWhileHeard } from '../../service/request-while-heard.ts';

/** Every render has a path of its own. */
const revisionOf = async (filmPath: string): Promise<string> => {
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(filmPath));
  return Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, '0')).join('');
};

/** Gives the service a film with a documentary, unless it has that very film. */
export const uploadDocumentaryFilm = async (
  jobId: string,
  filmPath: string,
  onProgress?: (pct: number) => void,
): Promise<void> => {
  const film = `/documentary/films/${encodeURIComponent(jobId)}`;
  const query = `?revision=${await revisionOf(filmPath)}`;
  const place = await requestWhileHeard<{ complete?: boolean; url: string }>(
    `${film}/upload${query}`,
    { method: 'POST' },
  );
  if (place.complete) return;
  await uploadFileToPresignedUrl(place.url, filmPath, 'video/mp4', onProgress);
  await requestWhileHeard(`${film}/complete${query}`, { method: 'POST' });
};
