import { mapTexts } from '../../common/map-texts.ts';
import { desktopBridge } from '../bridge.ts';

/** Films as they were left in the Studio follow their footage: nobody could look for it there. */
export const moveStudioEdits = async (
  projectId: string,
  moved: ReadonlyMap<string, string>,
): Promise<void> => {
  const bridge = desktopBridge();
  for (const { id } of (await bridge?.studioListEdits(projectId)) ?? []) {
    const edit = await bridge?.studioLoadEdit(id);
    const next = mapTexts(edit, (text) => moved.get(text) ?? text);
    if (next !== edit) await bridge?.studioSaveEdit(id, next);
  }
};
