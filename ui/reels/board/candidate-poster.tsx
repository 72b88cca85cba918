/*
 * Asks for a still from the middle of a candidate's shot and shows it with the candidate's id;
 * without a candidate the still is asked for with an empty path and second 0.
 */
import './candidate-poster.css';
import type { ReelCandidate } from '../../../common/bridge/pipeline.ts';
import { ReelPoster } from '../reel-poster.tsx';

interface Props {
  candidate: ReelCandidate | undefined;
  compact?: boolean;
}

/** What a picture of the shot is asked for with: its middle. */
export const posterOf = (candidate: ReelCandidate = {}) => ({
  path: candidate.source_path ?? '',
  clipId: `reels-${candidate.candidate_id}`,
  at: (candidate.start ?? 0) + (candidate.duration ?? 0) / 2,
});

export const ReelCandidatePoster = ({ candidate, compact = false }: Props) => (
  <span className="reel-poster" data-compact={compact}>
    <ReelPoster {...posterOf(candidate)} />
    <span>{candidate?.candidate_id}</span>
  </span>
);
