/*
 * Answers a page's calls around cloud uploads. The upload itself reports to the calling page under
 * its uploadId, which is taken off before the rest is passed on. Receipts are read and saved for
 * whoever is signed in at that call.
 */
import { join } from 'node:path';
import { push } from '../application.ts';
import type { Feature } from '../channels.ts';
import { uploadToPresignedUrl } from './presigned-upload.ts';
import { readUploadReceipt, saveUploadReceipt } from './upload-receipts.ts';

export const uploadChannels: Feature = ({ folders, credentials }) => {
  const receipts = join(folders.userData, 'upload-receipts');
  return {
    'upload-to-presigned-url': ({ page }, { uploadId, ...upload }) =>
      uploadToPresignedUrl(upload, (progress) =>
        push(page, 'upload-progress', { uploadId, ...progress }),
      ),

    'upload-receipt-read': (_caller, filePath) =>
      readUploadReceipt(receipts, credentials.currentLocalProjectOwnerId(), filePath),

    'upload-receipt-save': (_caller, receipt) =>
      saveUploadReceipt(receipts, credentials.currentLocalProjectOwnerId(), receipt),
  };
};
