import { addToast, dismissToast } from '../../kit/toasts.tsx';

interface Part {
  name: 'songs' | 'speech';
  /** The round was made without. */
  isNone?: boolean;
  keepOther: () => void;
}

const namesOf = (parts: Part[]): string => parts.map(({ name }) => name).join(' and ');

/**
 * Another round is shown, and has what it was made of in place of what was chosen since: its user hears so
 * once, and can go on with the others.
 */
export const createOwnParts = () => {
  let own: Part[] = [];
  let notice: number | undefined;

  /** What it offers is of a round, or of a film, that is on screen no more. */
  const takeBack = (): void => {
    if (notice !== undefined) dismissToast(notice);
  };

  const tell = (): void => {
    const brought = own;
    own = [];
    takeBack();
    const [some, none] = [false, true].map((isNone) =>
      namesOf(brought.filter((part) => Boolean(part.isNone) === isNone)),
    );
    const list = (ofSome: string, ofNone: string) =>
      [some && `${ofSome} ${some}`, none && `${ofNone}${none}`].filter(Boolean).join(' and ');
    notice = addToast({
      message: `This round brought ${list('its own', 'no ')}.`,
      action: {
        label: `Keep the ${list('other', '')}`,
        onClick: () => {
          for (const { keepOther } of brought) keepOther();
        },
      },
    });
  };

  return {
    takeBack,
    add: (part: Part): void => {
      if (own.length === 0) queueMicrotask(tell);
      // Of several rounds at once only the last one stays.
      own = [...own.filter(({ name }) => name !== part.name), part];
    },
  };
};
