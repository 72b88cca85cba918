import { desktopBridge } from '../../bridge.ts';
import { Button } from '../../kit/controls.tsx';
import { PageHead } from '../../kit/page-head.tsx';
import { baseName } from '../../projects/uploads/cloud-names.ts';
import { useFilm, useFlow } from '../flow/context.ts';
import { PROBE_VIDEO_PATTERN } from '../model/frame-rate-gate.ts';

const videosBelow = async (folder: string): Promise<string[]> => {
  const entries = (await desktopBridge()?.listDirectory(folder)) ?? [];
  const found = await Promise.all(
    entries.map(({ path, isDirectory }) => (isDirectory ? videosBelow(path) : [path])),
  );
  return found.flat().filter((path) => PROBE_VIDEO_PATTERN.test(path));
};

export const FootagePage = () => {
  const { film, footage, steps } = useFlow();
  const files = useFilm((state) => state.files);

  const add = async () => {
    const bridge = desktopBridge();
    const pick = await bridge?.selectMedia();
    if (!bridge || !pick) return;
    const paths = [...pick.files, ...(await Promise.all(pick.dirs.map(videosBelow))).flat()];
    const { durationsByPath } = await bridge.probeDurations(paths);
    const current = film.getState().files;
    const known = new Set(current.map(({ path }) => path));
    const added = paths
      .filter((path) => !known.has(path))
      .map((path) => ({ path, name: baseName(path), duration: durationsByPath[path] ?? 0 }));
    footage.changeFiles([...current, ...added]);
  };

  return (
    <div className="vel-page">
      <PageHead title="Add your footage" line={`${files.length} clips`}>
        <Button kind="primary" size="large" disabled={files.length === 0} onClick={steps.next}>
          Continue
        </Button>
      </PageHead>
      <Button onClick={add}>Add footage</Button>
    </div>
  );
};
