/*
 * Shows a loading line while the lists are still loading, and afterwards an empty state with the
 * given title, in which the unheard hint, if there is one, takes the place of the caller's hint.
 */
import { Rows3 } from 'lucide-react';
import { EmptyState } from '../../kit/empty-state.tsx';
import { useAreListsLoading, useUnheardHint } from '../../projects/jobs/projects-and-jobs.ts';

interface Props {
  text: string;
  hint: string;
}

/** Nothing is said to be missing before the lists are there. */
export const CrmEmptyState = ({ text, hint }: Props) => {
  const isLoading = useAreListsLoading();
  const unheard = useUnheardHint();
  if (isLoading)
    return (
      <p className="crm-loading" role="status">
        Loading…
      </p>
    );
  return (
    <EmptyState icon={Rows3} title={text}>
      {unheard ?? hint}
    </EmptyState>
  );
};
