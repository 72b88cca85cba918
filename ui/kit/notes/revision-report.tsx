/*
 * Lists the results whose status isn't `applied`, each with its reason, and copies the same ones
 * as text. Without any such result it draws nothing.
 */
import { useState } from 'react';
import type { RevisionResult } from '../../../common/films/rounds.ts';
import { Button } from '../controls.tsx';
import { isApplied, revisionResultReason, unappliedRevisionSummary } from './model/notes.ts';

const SAID_MS = 2000;

/** Which wishes were not met, and why. */
export const RevisionReport = ({
  heading,
  results,
}: {
  heading: string;
  results: RevisionResult[];
}) => {
  const [said, say] = useState('');
  const left = results.filter((result) => !isApplied(result));
  if (left.length === 0) return null;
  const copy = async () => {
    try {
      // Waited for, so that "Copied" appears only once the clipboard has taken the text; a refusal
      // ends in the `catch`.
      await navigator.clipboard.writeText(unappliedRevisionSummary(left));
      say('Copied');
      // The empty string is handed to `say` when the time is up, which clears the message. A
      // failure sets no such timer.
      setTimeout(say, SAID_MS, '');
    } catch {
      say('Could not copy.');
    }
  };
  return (
    <section className="vel-notereport">
      <header>
        <h3>{heading}</h3>
        <span role="status">{said}</span>
        <Button size="small" kind="quiet" onClick={copy}>
          Copy message
        </Button>
      </header>
      <ol aria-label="Correction results">
        {left.map((result) => (
          <li key={result.id}>
            <b dir="auto">{result.request}</b>
            {result.reason && <span>{revisionResultReason(result)}</span>}
          </li>
        ))}
      </ol>
    </section>
  );
};
