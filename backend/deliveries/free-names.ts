import { existsSync } from 'node:fs';
import { join, parse } from 'node:path';
import { type DeliveryMetadata, deliveryName } from '../../common/delivery-name.ts';

export const deliveryBase = async (metadata: DeliveryMetadata): Promise<string> =>
  deliveryName(metadata);

/** A name that people gave, as a file can have it. */
export const fileName = (name: string): string => name.replace(/[/\\:*?"<>|]/g, '-');

/** The path itself, or with (2), (3) and so on behind its name. */
export const firstFree = (path: string, isTaken: (path: string) => boolean): string => {
  const { dir, name, ext } = parse(path);
  let free = path;
  for (let count = 2; isTaken(free); count++) free = join(dir, `${name} (${count})${ext}`);
  return free;
};

/** The first name that is free in the folder, so that no delivery replaces an earlier one. */
export const availableDelivery = (dir: string, base: string, extension: string): string =>
  firstFree(join(dir, `${base}.${extension}`), existsSync);
