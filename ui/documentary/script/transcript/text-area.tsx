import './text-area.css';
import {
  type ComponentProps,
  memo,
  type Ref,
  useEffectEvent,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
} from 'react';
import { endsQuestion } from './model/paragraphs.ts';
import type { TextRange } from './model/rows.ts';

interface Props extends Omit<ComponentProps<'textarea'>, 'value' | 'ref'> {
  value: string;
  dir: 'rtl' | 'ltr';
  /** The word that is heard. */
  spokenRange: TextRange | null;
  /** Keeps that word in sight. */
  following: boolean;
  ref?: Ref<HTMLTextAreaElement>;
}

/** So long a user who scrolled is left alone. */
const SCROLLED_MS = 2500;

interface LineProps {
  text: string;
  /** Within this line. */
  from?: number;
  to?: number;
}

const Line = memo(({ text, from = 0, to = 0 }: LineProps) => (
  <div className={endsQuestion(text) ? 'is-question' : undefined}>
    {text.slice(0, from)}
    {to > from && <mark>{text.slice(from, to)}</mark>}
    {text.slice(Math.max(from, to))}
  </div>
));

const linesOf = (text: string, spoken: TextRange | null): LineProps[] => {
  let start = 0;
  return text.split('\n').map((line) => {
    const [from, to] = spoken
      ? [Math.max(0, spoken.start - start), Math.min(line.length, spoken.end - start)]
      : [0, 0];
    start += line.length + 1;
    return to > from ? { text: line, from, to } : { text: line };
  });
};

const inkOf = (box: HTMLTextAreaElement) => box.previousElementSibling as HTMLElement;

/** Scrolls so that something in the ink lies a third of the box below its top. */
const bringDown = (box: HTMLTextAreaElement, { top }: { top: number }): void => {
  const scrolled = top - box.getBoundingClientRect().top;
  box.scrollTop += scrolled - box.clientHeight / 3;
};

/** Shows the line in which a letter stands. */
export const showLetter = (box: HTMLTextAreaElement, letter: number): void => {
  const before = box.value.slice(0, letter).split('\n');
  const line = inkOf(box).children[before.length - 1];
  const page = box.ownerDocument;
  let rest = before.at(-1)?.length ?? 0;
  for (const part of line?.childNodes ?? []) {
    const length = part.textContent?.length ?? 0;
    if (rest < length) {
      const range = page.createRange();
      range.setStart(part.firstChild ?? part, rest);
      range.setEnd(part.firstChild ?? part, rest + 1);
      bringDown(box, range.getBoundingClientRect());
      return;
    }
    rest -= length;
  }
};

/**
 * A text to read and to select from. What is seen lies behind the text box, letter under letter:
 * the box itself could not emphasise a part of its text.
 */
export const TranscriptTextArea = ({
  value,
  dir,
  spokenRange,
  following,
  onScroll,
  onWheel,
  className = '',
  ref,
  ...rest
}: Props) => {
  const box = useRef<HTMLTextAreaElement>(null);
  const ink = useRef<HTMLDivElement>(null);
  const wheeledAt = useRef(Number.NEGATIVE_INFINITY);
  useImperativeHandle(ref, () => box.current as HTMLTextAreaElement, []);

  const follow = useEffectEvent(() => {
    const isLeftAlone = Date.now() - wheeledAt.current < SCROLLED_MS;
    const text = box.current;
    const mark = ink.current?.querySelector('mark')?.getBoundingClientRect();
    if (!text || !mark || !following || isLeftAlone) return;
    if (text.selectionStart !== text.selectionEnd) return;
    const { top, bottom } = text.getBoundingClientRect();
    if (mark.bottom <= top || mark.top >= bottom) bringDown(text, mark);
  });
  const spokenFrom = spokenRange?.start;
  useLayoutEffect(() => {
    if (spokenFrom !== undefined) follow();
  }, [spokenFrom]);

  return (
    <div className={`doc-reading ${className}`}>
      <div ref={ink} className="doc-ink" dir={dir} aria-hidden="true">
        {linesOf(value, spokenRange).map((line, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a line is its place
          <Line key={place} {...line} />
        ))}
      </div>
      <textarea
        {...rest}
        ref={box}
        readOnly
        spellCheck={false}
        value={value}
        dir={dir}
        onScroll={(event) => {
          const { scrollLeft, scrollTop } = event.currentTarget;
          ink.current?.scrollTo(scrollLeft, scrollTop);
          onScroll?.(event);
        }}
        onWheel={(event) => {
          wheeledAt.current = Date.now();
          onWheel?.(event);
        }}
      />
    </div>
  );
};
