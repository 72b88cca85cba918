import { colorTables, saturationMatrix } from '../../common/picture/color-grade.ts';

const CHANNELS = ['feFuncR', 'feFuncG', 'feFuncB'] as const;

interface Props {
  /** By which a style asks for it. */
  id: string;
  grade: unknown;
}

/** Grades whatever is drawn with it, as a render would. */
export const GradeFilter = ({ id, grade }: Props) => {
  const tables = colorTables(grade);
  const matrix = saturationMatrix(grade);
  // Each row ends with what alpha and a constant add.
  const rows = [0, 3, 6].map((row) => [...matrix.slice(row, row + 3), 0, 0].join(' '));
  return (
    <svg width="0" height="0" aria-hidden="true">
      <filter id={id} colorInterpolationFilters="sRGB">
        <feComponentTransfer>
          {CHANNELS.map((Channel, index) => (
            <Channel key={Channel} type="table" tableValues={tables[index]?.join(' ')} />
          ))}
        </feComponentTransfer>
        <feColorMatrix values={[...rows, '0 0 0 1 0'].join(' ')} />
      </filter>
    </svg>
  );
};
