/** What a mail would bring to someone's inbox. */
export type Mail = { to: string; subject: string; text: string; code?: string; link?: string };

export type Outbox = {
  send(mail: Mail): void;
  /** The newest first. */
  sent(to?: string): Mail[];
};

const MOST_KEPT = 200;

export const printMail = ({ to, subject, text }: Mail): void =>
  console.log(`\nMail to ${to}: ${subject}\n  ${text}\n`);

export const createOutbox = (deliver: (mail: Mail) => void): Outbox => {
  const kept: Mail[] = [];
  return {
    send: (mail) => {
      // New mail goes to the front, so shortening the array drops the oldest: the 201st mail
      // pushes out the first.
      kept.unshift(mail);
      kept.length = Math.min(kept.length, MOST_KEPT);
      deliver(mail);
    },
    // Without an address, the filter lets every kept mail through.
    sent: (to) => kept.filter((mail) => !to || mail.to === to.toLowerCase()),
  };
};
