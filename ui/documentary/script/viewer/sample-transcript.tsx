/*
 * Lists the sample excerpts as cards that can be selected, and, outside the full transcript,
 * shortened and dragged. Selection and edits live in this component's state and are gone when it
 * unmounts, while the order and the drop target come from the parent. A card is itself the
 * checkbox, so its handlers must tell a press on the card from one on the text or a button inside
 * it.
 */
import './sample-transcript.css';
import { Check } from 'lucide-react';
import { type PointerEvent, type Ref, useState } from 'react';
import { formatMinutesSeconds } from '../../../shared/format.ts';
import { toggled } from '../../../shared/toggled.ts';
import { ClipTextEditor } from '../../words/clip-text-editor.tsx';
import { type SampleClip, sampleClips } from './model/sample-excerpts.ts';

interface Props {
  /** On the Transcript tab, where nothing is shortened or moved. */
  fullTranscript: boolean;
  /** Ids, as the user put them. */
  order: string[];
  /**
   * Attached outside the full transcript only, which is also where dragging is possible.
   */
  listRef?: Ref<HTMLDivElement>;
  /** Where an excerpt that is dragged would go. */
  dropTarget: { id: string | null; after: boolean } | null;
  onPointerDrag(press: PointerEvent<HTMLElement>, clip: SampleClip): void;
}

const CONTROLS = 'textarea, button, input, [contenteditable="true"]';
/**
 * Ids count from 0, so these are the second and the sixth excerpt.
 */
const FIRST_SELECTED = new Set(['sample-1', 'sample-5']);

/**
 * The closest ancestor counts too, so a press on a word within the editable text is taken as a
 * press on the control.
 */
const isOnControl = ({ target }: { target: EventTarget }) =>
  (target as Element).closest(CONTROLS) !== null;

/** Shows how a script is made while no speech is known. */
export const SampleTranscript = ({
  fullTranscript,
  order,
  listRef,
  dropTarget,
  onPointerDrag,
}: Props) => {
  const [selected, setSelected] = useState<ReadonlySet<string>>(FIRST_SELECTED);
  const [edited, setEdited] = useState<Record<string, SampleClip>>({});
  // Edits replace their sample by id, and map makes a new array, so the sort leaves the shared
  // sampleClips as it was. An id that is absent from the order has index -1 and comes before those
  // that are in it.
  const clips = sampleClips
    .map((clip) => edited[clip.id] ?? clip)
    .sort((one, other) => order.indexOf(one.id) - order.indexOf(other.id));
  const toggle = (id: string) => setSelected((last) => toggled(last, id));
  return (
    <div className="doc-sample">
      <p>
        <b>Sample transcript · Preview only</b>
        {fullTranscript
          ? 'Full transcript · Select excerpts to include.'
          : 'Select words and delete to shorten an excerpt.'}
      </p>
      <div ref={fullTranscript ? undefined : listRef}>
        {clips.map((clip) => {
          const { id, start, text } = clip;
          const isSelected = selected.has(id);
          // Without a target on this card it is false, which becomes undefined below so that the
          // attribute is left out.
          const place = dropTarget?.id === id && (dropTarget.after ? 'after' : 'before');
          // Taken from the untouched sample, so the editor gets the full list of words next to the
          // edited clip, whatever the edit has left in it.
          const { words, end } = sampleClips.find((own) => own.id === id) ?? clip;
          return (
            // biome-ignore lint/a11y/useSemanticElements: it holds a text that can be edited
            <div
              key={id}
              role="checkbox"
              className="doc-clip"
              aria-checked={isSelected}
              tabIndex={0}
              data-clip-id={id}
              data-drop={place || undefined}
              onClick={(event) => isOnControl(event) || toggle(id)}
              onKeyDown={(event) => {
                // Keys typed in the text inside bubble up to the card; without the check on the
                // target, a space there would toggle the selection. Preventing the default keeps
                // Space from scrolling the page.
                if (event.target !== event.currentTarget || !/^( |Enter)$/.test(event.key)) return;
                event.preventDefault();
                toggle(id);
              }}
              onPointerDown={(press) => {
                if (!fullTranscript && !isOnControl(press)) onPointerDrag(press, clip);
              }}
            >
              <header>
                <i>{isSelected && <Check aria-hidden="true" />}</i>
                <time>
                  {formatMinutesSeconds(start)} · {formatMinutesSeconds(end - start)}
                </time>
                {isSelected ? 'Selected' : 'Select'}
              </header>
              {fullTranscript ? (
                <p dir="rtl">{text}</p>
              ) : (
                <ClipTextEditor
                  clip={clip}
                  words={words}
                  onChange={(next) => setEdited((last) => ({ ...last, [id]: next }))}
                />
              )}
            </div>
          );
        })}
      </div>
      <p role="status">{selected.size} sample excerpts selected</p>
    </div>
  );
};
