import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { type DeliveryMetadata, deliveryName } from '../../common/delivery-name.ts';

export const deliveryBase = async (metadata: DeliveryMetadata): Promise<string> =>
  deliveryName(metadata);

/** The first name that is free in the folder, so that no delivery replaces an earlier one. */
export const availableDelivery = (dir: string, base: string, extension: string): string => {
  let path = join(dir, `${base}.${extension}`);
  for (let count = 2; existsSync(path); count++)
    path = join(dir, `${base} (${count}).${extension}`);
  return path;
};

/** A value as the name of a folder. */
export const safeTrainingName = (value: unknown, fallback: string): string =>
  String(value ?? '')
    .replace(/[\\/:*?"<>|]/g, '-')
    .replace(/\s+/g, ' ')
    .trim() || fallback;
