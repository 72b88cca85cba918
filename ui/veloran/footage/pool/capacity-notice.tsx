/*
 * Tells which sections lack moments and by how many, and offers a way to shorten them if the host
 * passes `onAdjustSections`; without it the sentence ends after the shortages.
 */
import './capacity-notice.css';
import { Notice } from '../../../kit/notice.tsx';
import type { FootagePoolProps } from './props.ts';

interface Props
  extends Required<Pick<FootagePoolProps, 'capacityShortages' | 'capacityAttention'>>,
    Pick<FootagePoolProps, 'onAdjustSections'> {
  /** The film has no other: it is as long as the music. */
  isOnlySection: boolean;
}

const whatToShorten = ({ capacityShortages, isOnlySection }: Props): string => {
  // Comes before the count, because a lone section can only get shorter together with the music.
  if (isOnlySection) return 'the music';
  return capacityShortages.length === 1 ? 'this section' : 'these sections';
};

/** Which sections the tagged clips cannot fill, and what to do. */
export const CapacityNotice = (props: Props) => {
  const { capacityShortages: shortages, capacityAttention, onAdjustSections } = props;
  // Two shortages read as "Intro needs 1 more moment · Party needs 3 more moments"; the same text
  // is the tooltip.
  const needs = shortages
    .map(({ label, missing }) => `${label} needs ${missing} more moment${missing === 1 ? '' : 's'}`)
    .join(' · ');
  return (
    <div className={`mp-capacity ${capacityAttention ? 'is-attention' : ''}`} title={needs}>
      <Notice>
        <b>Not enough footage</b> {needs}
        {onAdjustSections && (
          <>
            , or shorten {whatToShorten(props)}{' '}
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
