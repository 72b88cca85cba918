import type { FootagePoolProps } from './props.ts';

type Props = Required<Pick<FootagePoolProps, 'capacityShortages' | 'capacityAttention'>> &
  Pick<FootagePoolProps, 'onAdjustSections'>;

/** Which sections the tagged clips cannot fill, and what to do. */
export const CapacityNotice = (props: Props) => {
  const { capacityShortages: shortages, capacityAttention, onAdjustSections } = props;
  const needs = shortages
    .map(
      ({ label, missing }) =>
        `${label} needs ${missing} more ${missing === 1 ? 'moment' : 'moments'}`,
    )
    .join(' · ');
  const these = shortages.length === 1 ? 'this section' : 'these sections';
  return (
    <div
      className={`mp-capacity ${capacityAttention ? 'is-attention' : ''}`}
      role="status"
      aria-live="polite"
    >
      <i>!</i>
      <b>Not enough footage</b>
      <span title={needs}>
        {needs}
        {onAdjustSections ? ',' : '.'}
      </span>
      {onAdjustSections && (
        <span>
          or shorten {these}{' '}
          <button type="button" onClick={onAdjustSections}>
            here
          </button>
          .
        </span>
      )}
    </div>
  );
};
