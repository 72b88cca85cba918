import './palette-bar.css';
import { ArrowRight, Plus, X } from 'lucide-react';
import { type DragEvent, useMemo, useState } from 'react';
import { normalizeSectionId } from '../../../../common/films/section-id.ts';
import { pickerId } from '../../../film/model/section-choice.ts';
import { Chip } from '../../../kit/chip.tsx';
import { Button, IconButton } from '../../../kit/controls.tsx';
import { softenColor } from '../../../kit/soften-color.ts';
import { SectionPicker } from '../../sections/section-picker.tsx';
import type { PoolClip } from './clips.ts';
import { useClips, usePalette, usePool, usePoolState } from './context.ts';
import { EditSection } from './edit-section.tsx';
import type { FootagePoolProps } from './props.ts';

const DRAGGED_SECTION = 'text/section';

const countTags = (clips: PoolClip[]): Map<string, number> => {
  const counts = new Map<string, number>();
  for (const { tag } of clips) {
    if (!tag) continue;
    const id = normalizeSectionId(tag);
    counts.set(id, (counts.get(id) ?? 0) + 1);
  }
  return counts;
};

type AddProps = Pick<FootagePoolProps, 'projectSections' | 'compactDropCopy'>;

const AddSection = ({ projectSections, compactDropCopy }: AddProps) => {
  const pool = usePool();
  const palette = usePalette();
  const [anchor, setAnchor] = useState<DOMRect | null>(null);
  return (
    <>
      <IconButton
        label="Add section"
        size={compactDropCopy ? 'small' : 'medium'}
        onClick={({ currentTarget }) => setAnchor(currentTarget.getBoundingClientRect())}
      >
        <Plus aria-hidden="true" />
      </IconButton>
      <SectionPicker
        open={anchor !== null}
        anchor={anchor}
        compact={compactDropCopy}
        allowNewSection={!compactDropCopy}
        projectSections={projectSections}
        existingTypes={palette.map(({ id }) => pickerId(id))}
        usedColors={palette.map(({ color }) => color)}
        onSelect={pool.addPoolSection}
        onClose={() => setAnchor(null)}
      />
    </>
  );
};

type Props = AddProps &
  Pick<FootagePoolProps, 'allowSectionAdd' | 'onGenerate' | 'generateLabel' | 'generateDisabled'>;

/** The sections of the day: the active one is what a press on a clip gives it. */
export const PaletteBar = (props: Props) => {
  const { allowSectionAdd, onGenerate, generateLabel, generateDisabled } = props;
  const pool = usePool();
  const clips = useClips();
  const palette = usePalette();
  const active = usePoolState((state) => state.activeSection);
  const [edited, setEdited] = useState<string | null>(null);
  const [drag, setDrag] = useState<{ from: number; over: number } | null>(null);
  const counts = useMemo(() => countTags(clips), [clips]);
  const editedSection = palette.find(({ id }) => id === edited);

  const drop = (event: DragEvent, to: number) => {
    const from = event.dataTransfer.getData(DRAGGED_SECTION);
    if (!from) return;
    event.preventDefault();
    pool.movePoolSection(Number(from), to);
    setDrag(null);
  };

  return (
    <div className="mp-palette">
      <div className="mp-sections">
        <span className="mp-palette-title">
          Section <ArrowRight aria-hidden="true" />
        </span>
        {palette.map(({ id, name, color }, index) => (
          // biome-ignore lint/a11y/noStaticElementInteractions: it is only dragged; its buttons do the rest
          <span
            key={id}
            className="mp-section"
            draggable={edited !== id}
            data-dragged={drag?.from === index}
            data-over={drag?.over === index && drag.from !== index}
            onDragStart={(event) => {
              event.dataTransfer.setData(DRAGGED_SECTION, String(index));
              event.dataTransfer.effectAllowed = 'move';
              setDrag({ from: index, over: -1 });
            }}
            onDragOver={(event) => {
              if (!event.dataTransfer.types.includes(DRAGGED_SECTION)) return;
              event.preventDefault();
              if (drag && drag.over !== index) setDrag({ ...drag, over: index });
            }}
            onDrop={(event) => drop(event, index)}
            onDragEnd={() => setDrag(null)}
          >
            <Chip
              color={softenColor(color)}
              count={counts.get(normalizeSectionId(id)) ?? 0}
              active={active === id}
              title="Drag to reorder · Click to select · Double-click to edit"
              onClick={() => pool.toggleSection(id)}
              onDoubleClick={() => setEdited(id)}
            >
              {name}
            </Chip>
            {palette.length > 1 && (
              <button
                type="button"
                className="mp-section-remove"
                title="Remove"
                aria-label={`Remove ${name}`}
                onClick={() => pool.removePoolSection(id)}
              >
                <X aria-hidden="true" />
              </button>
            )}
          </span>
        ))}
        {allowSectionAdd && <AddSection {...props} />}
      </div>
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
      {editedSection && (
        <EditSection section={editedSection} palette={palette} onClose={() => setEdited(null)} />
      )}
    </div>
  );
};
