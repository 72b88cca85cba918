import './capacity-notice.css';
import { Notice } from '../../../kit/notice.tsx';
import type { FootagePoolProps } from './props.ts';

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
