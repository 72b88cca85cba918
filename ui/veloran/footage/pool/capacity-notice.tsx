import './capacity-notice.css';
import { MOST_CLIPS } from '../../../film/model/most-clips.ts';
import { Notice } from '../../../kit/notice.tsx';
import { useClips, usePalette, usePool } from './context.ts';
import type { FootagePoolProps } from './props.ts';
import { memberOf } from './sections.ts';

type Props = Required<Pick<FootagePoolProps, 'capacityShortages' | 'capacityAttention'>> &
  Pick<FootagePoolProps, 'onAdjustSections'>;

/** Which sections the tagged clips cannot fill, and what to do. */
export const CapacityNotice = (props: Props) => {
  const { capacityShortages: shortages, capacityAttention, onAdjustSections } = props;
  const needs = shortages
    .map(({ label, missing }) => `${label} needs ${missing} more moment${missing === 1 ? '' : 's'}`)
    .join(' · ');
  return (
    <div className={`mp-capacity ${capacityAttention ? 'is-attention' : ''}`} title={needs}>
      <Notice>
        <b>Not enough footage</b> {needs}
        {onAdjustSections && (
          <>
            , or shorten {shortages.length === 1 ? 'this section' : 'these sections'}{' '}
            <button type="button" onClick={onAdjustSections}>
              here
            </button>
          </>
        )}
        .
      </Notice>
    </div>
  );
};

/** A large wedding has more clips than a film can be made of. */
export const TooManyClips = ({ capacityAttention }: Pick<Props, 'capacityAttention'>) => {
  const pool = usePool();
  const tagged = useClips().filter(memberOf(usePalette())).length;
  if (tagged <= MOST_CLIPS) return null;
  return (
    <div className={`mp-capacity ${capacityAttention ? 'is-attention' : ''}`}>
      <Notice>
        {tagged} clips are selected, and a film can be made of {MOST_CLIPS}.{' '}
        <button type="button" onClick={pool.keepBest}>
          Keep the best {MOST_CLIPS}
        </button>
      </Notice>
    </div>
  );
};
