import { useEffect } from 'react';
import { useStore } from 'zustand';
import { OfflineNotice } from '../../veloran/footage/pool/pool-actions.tsx';
import type { RecordersAway } from '../recorders-away.ts';

/** Above the sound recorders' files while some of them are away. */
export const RecordersAwayNotice = ({ recorders }: { recorders: RecordersAway }) => {
  useEffect(() => recorders.follow(), [recorders]);
  const count = useStore(recorders.state, ({ offline }) => offline.size);
  return <OfflineNotice count={count} what="sound file" onRelink={recorders.relink} />;
};
