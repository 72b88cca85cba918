/**
 * Limits a run's state to four words, idle to error.
 */
export type RunStatus = 'idle' | 'processing' | 'done' | 'error';
