/*
 * A count between two buttons, kept by the caller: a click hands over the new number. It stops at
 * 0, where the button for fewer is disabled.
 */
import { Minus, Plus } from 'lucide-react';

interface Props {
  count: number;
  onChange: (count: number) => void;
}

export const Revisions = ({ count, onChange }: Props) => (
  <span className="crm-revisions">
    <button
      type="button"
      aria-label="Fewer revisions"
      disabled={count === 0}
      onClick={() => onChange(Math.max(0, count - 1))}
    >
      <Minus aria-hidden="true" />
    </button>
    <b>{count}</b>
    <button type="button" aria-label="More revisions" onClick={() => onChange(count + 1)}>
      <Plus aria-hidden="true" />
    </button>
  </span>
);
