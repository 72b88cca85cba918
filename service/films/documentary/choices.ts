/*
 * Answers questions about speech and pictures in two steps: a POST stores the question and returns
 * an id, a GET with that id fetches the result. The id is a hash of the question, so asking again
 * leads to the stored record instead of new work. Tasks turn a pending record into a done or
 * failed one, and the question is dropped from it at that point. The records are kept in a
 * collection in the data folder, from which pending ones are taken up again.
 */
import { createHash } from 'node:crypto';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { fieldsOf } from '../../requests/fields.ts';
import type { Route } from '../../requests/router.ts';
import { openCollection, ownedIn } from '../../storage/records.ts';
import { createTasks } from '../../work/tasks.ts';
import type { House, Opened } from '../film-kind.ts';
import { type BrollRequest, chooseBroll, readBrollRequest } from './broll.ts';
import { chooseExcerpts, readSpeechRequest, type SpeechRequest } from './excerpts.ts';

type Asked = { kind: 'speech'; from: SpeechRequest } | { kind: 'broll'; from: BrollRequest };

type Choice = {
  id: string;
  owner: string;
  status: 'pending' | 'done' | 'failed';
  /** Until it is answered. */
  asked?: Asked;
  result?: unknown;
};

const choose = ({ kind, from }: Asked) =>
  kind === 'speech' ? chooseExcerpts(from) : chooseBroll(from);

/** A choice is made in a moment, and a client that comes too early returns only after seconds. */
const WAIT_MS = 1000;
/**
 * With a wait of 1000 ms, this makes at most 50 looks for one request.
 */
const LOOK_MS = 20;

/** Asked again, the same question finds its answer; only a retry makes a new attempt. */
const idOf = (...question: unknown[]): string =>
  `choice_${createHash('sha256').update(JSON.stringify(question)).digest('hex').slice(0, 24)}`;

/** What a film of speeches is made of: which words, and which pictures over and between them. */
export const openChoices = async ({ dataFolder, holds }: House): Promise<Required<Opened>> => {
  const choices = await openCollection<Choice>(join(dataFolder, 'documentary-choices'));
  const owned = ownedIn(choices, 'This request does not exist.');

  const tasks = createTasks({
    records: choices,
    unfinished: ['pending'],
    width: 2,
    permitted: holds.permitted('documentary'),
    // The result and the new status are stored in one update, so a record is not seen as done
    // without its result.
    run: async (id) => {
      const asked = choices.get(id)?.asked;
      if (asked)
        await choices.update(id, { status: 'done', asked: undefined, result: choose(asked) });
    },
    // A failed record keeps its id, so the same question finds the failure again until a retry
    // value changes the hash.
    fail: (id, error) => {
      console.error(`Documentary choice ${id} failed:`, error.message);
      choices.show(id, { status: 'failed', asked: undefined });
    },
  });

  const ask = (kind: Asked['kind'], read: (body: unknown) => Asked): Route => ({
    method: 'POST',
    path: `/documentary/${kind}`,
    answer: async ({ account, body, query }) => {
      // The account is part of the hash, so two accounts that ask the same get separate records.
      // The body is hashed as it was sent: the same fields in another order make another question.
      const id = idOf(account, kind, query.get('retry'), body);
      if (!choices.get(id)) {
        // Saved before the task is added, because the task gets no more than the id and reads the
        // question from the record.
        await choices.save(id, { id, owner: account, status: 'pending', asked: read(body) });
        tasks.add(id);
      }
      return { id };
    },
  });

  return {
    routes: [
      ask('speech', (body) => ({ kind: 'speech', from: readSpeechRequest(fieldsOf(body)) })),
      ask('broll', (body) => ({ kind: 'broll', from: readBrollRequest(fieldsOf(body)) })),
      {
        method: 'GET',
        path: '/documentary/result/:id',
        answer: async ({ account, params }) => {
          // Ownership is checked before the first pause and again at each look.
          const isPending = () => owned(params.id, account).status === 'pending';
          for (let waited = 0; waited < WAIT_MS && isPending(); waited += LOOK_MS)
            await pause(LOOK_MS);
          // Read afresh, as the status may have changed during the wait. If time ran out, the
          // client is told "pending" and asks again.
          const { status, result } = owned(params.id, account);
          return { status, result };
        },
      },
    ],
    close: tasks.close,
  };
};
