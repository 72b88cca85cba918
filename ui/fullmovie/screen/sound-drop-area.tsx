interface Props {
  children: string;
  onChoose: () => void;
  disabled?: boolean;
}

/** Stands where sound files will: they are dropped around it, or chosen with a click. */
export const SoundDropArea = ({ children, onChoose, disabled }: Props) => (
  <button type="button" className="hm-dropsound" disabled={disabled} onClick={onChoose}>
    {children}
  </button>
);
