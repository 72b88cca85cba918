const PROGRESS_FIELD =
  /PROGRESS_(?:PCT|ELAPSED_SEC|TOTAL_SEC):\d+(?:\.\d+)?|time=\d+:\d+:\d+\.\d+/g;

/** The pipeline writes its stages in Hebrew. */
const STAGES: [stage: string, words: string[]][] = [
  ['Starting', ['מתחיל', 'הגדרות']],
  ['Scanning', ['כרונולוג', 'סורק']],
  ['Analyzing', ['כפילויות']],
  ['Selecting', ['דגל', 'קטע']],
  ['Rendering', ['ffmpeg', 'יוצר', 'בונה פקודת']],
  ['Complete', ['הושלם']],
];

/** What of a pipeline's output the pages may see: its progress and its stage. */
export const customerProgress = (text?: string | null): string => {
  const output = text ?? '';
  const stage = STAGES.find(([, words]) => words.some((word) => output.includes(word)))?.[0];
  return [
    ...(output.match(PROGRESS_FIELD) ?? []),
    ...(stage ? [`TOVIX_STAGE:${stage}`] : []),
    'Processing…',
  ].join('\n');
};
