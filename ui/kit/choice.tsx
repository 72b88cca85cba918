import './choice.css';

interface Props<Value extends string | number> {
  label: string;
  options: readonly { value: Value; label: string }[];
  /** Null while none of them holds. */
  chosen: Value | null;
  size?: 'small' | 'medium';
  onChoose: (value: Value) => void;
}

/** A few values side by side, one of them chosen. */
export const Choice = <Value extends string | number>({
  label,
  options,
  chosen,
  size,
  onChoose,
}: Props<Value>) => (
  <fieldset className="ui-choice" data-size={size} aria-label={label}>
    {options.map((option) => (
      <button
        key={option.value}
        type="button"
        aria-pressed={option.value === chosen}
        onClick={() => onChoose(option.value)}
      >
        {option.label}
      </button>
    ))}
  </fieldset>
);
