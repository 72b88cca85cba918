/*
 * Shows the pool's sections with the number of clips tagged for each, and a generate button if the
 * host handles one. Clips, sections and the active id come from the pool's context, and the pool
 * itself is handed on as the palette that carries out changes.
 */
import { useMemo } from 'react';
import { normalizeSectionId } from '../../../../common/films/section-id.ts';
import { Button } from '../../../kit/controls.tsx';
import type { PoolClip } from './clips.ts';
import { useClips, usePalette, usePool, usePoolState } from './context.ts';
import type { FootagePoolProps } from './props.ts';
import { SectionPalette } from './section-palette.tsx';

/**
 * Counts under the normalized id, so the lookup in PaletteBar has to normalize as well or it would
 * miss entries. Untagged clips are left out.
 */
const countTags = (clips: PoolClip[]): Map<string, number> => {
  const counts = new Map<string, number>();
  for (const { tag } of clips) {
    if (!tag) continue;
    const id = normalizeSectionId(tag);
    counts.set(id, (counts.get(id) ?? 0) + 1);
  }
  return counts;
};

type Props = Pick<
  FootagePoolProps,
  | 'projectSections'
  | 'compactDropCopy'
  | 'allowSectionAdd'
  | 'onGenerate'
  | 'generateLabel'
  | 'generateDisabled'
>;

/** The sections of the day: the active one is what a press on a clip gives it. */
export const PaletteBar = (props: Props) => {
  // SectionPalette gets the whole props object when sections may be added, with new ones allowed
  // unless compactDropCopy is set; otherwise it gets null.
  const { allowSectionAdd, onGenerate, generateLabel, generateDisabled } = props;
  const pool = usePool();
  const clips = useClips();
  const active = usePoolState((state) => state.activeSection);
  const counts = useMemo(() => countTags(clips), [clips]);
  return (
    <div className="mp-palette">
      <SectionPalette
        sections={usePalette()}
        active={active}
        countOf={(id) => counts.get(normalizeSectionId(id)) ?? 0}
        palette={pool}
        adding={allowSectionAdd ? { ...props, allowNewSection: !props.compactDropCopy } : null}
      />
      {onGenerate && (
        <Button
          className="mp-palette-generate"
          kind="primary"
          size="large"
          disabled={generateDisabled}
          onClick={onGenerate}
        >
          {generateLabel}
        </Button>
      )}
    </div>
  );
};
