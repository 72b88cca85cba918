import { addToast } from '../../kit/toasts.tsx';

/**
 * Another round is shown, and has what it was made of in place of what was chosen since: its user hears so
 * once, and can go on with the others.
 */
export const createOwnParts = () => {
  let own: { name: string; keepOther: () => void }[] = [];

  const tell = (): void => {
    const brought = own;
    own = [];
    const names = brought.map(({ name }) => name).join(' and ');
    addToast({
      message: `This round brought its own ${names}.`,
      action: {
        label: `Keep the other ${names}`,
        onClick: () => {
          for (const { keepOther } of brought) keepOther();
        },
      },
    });
  };

  return (name: 'songs' | 'speech', keepOther: () => void): void => {
    if (own.length === 0) queueMicrotask(tell);
    // Of several rounds at once only the last one stays.
    own = [...own.filter((part) => part.name !== name), { name, keepOther }];
  };
};
