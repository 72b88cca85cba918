/*
 * Puts several chapter films on one page, each with its own flow, board and tag page. A caller
 * hands stored films to the function on the window object, which restores the session, makes a
 * flow for each film and renders the cards side by side. Each card gives its flow to the
 * components below it through context, so the films share the account but not their state.
 */
import { useEffect } from 'react';
import { createRoot } from 'react-dom/client';
import type { StoredFlow } from '../../common/films/flow.ts';
import { VeloranBoard } from '../../ui/board/veloran-board.tsx';
import { chapterPlace } from '../../ui/film/place.ts';
import { tovixProjectStorage } from '../../ui/projects/storage/tovix-project-storage.ts';
import { getUserId, hydrateAuth } from '../../ui/service/session.ts';
import { FlowContext } from '../../ui/veloran/flow/context.ts';
import { createFlow, type Flow } from '../../ui/veloran/flow/flow.ts';
import { TagPage } from '../../ui/veloran/tag/tag-page.tsx';

/** Runs in a signed-in page: the films of two chapters at work at once, each in its card. */

const openChapter = (id: string, saved?: StoredFlow): Flow => {
  // One storage and one user serve all the chapters; the id alone tells their places apart.
  const account = { storage: tovixProjectStorage, getUserId };
  const chapter = () => ({ id, name: id, parentProjectId: 'zaze_1' });
  const place = chapterPlace(account, { storageId: id, saved, chapter });
  return createFlow({ ...account, place, leave: () => {} });
};

const Card = ({ id, flow }: { id: string; flow: Flow }) => {
  // Whatever open returns becomes the effect's cleanup, run when the card goes away or gets
  // another flow.
  useEffect(() => flow.open(), [flow]);
  return (
    <FlowContext value={flow}>
      <section id={id} data-film style={{ display: 'grid', gridTemplateRows: '60% 40%' }}>
        <div style={{ display: 'flex', flexDirection: 'column', minHeight: 0 }}>
          <VeloranBoard
            board={flow.board}
            visible
            concealed={false}
            onAdjustSections={() => {}}
            roundsNote={null}
          />
        </div>
        <div style={{ overflow: 'auto' }}>
          <TagPage embedded />
        </div>
      </section>
    </FlowContext>
  );
};

// The page below is the highlights film, at work as well.
document.querySelector('#root')?.setAttribute('hidden', '');
const stage = document.body.appendChild(document.createElement('div'));
// Two columns of half the width cover the whole window, so two films fit in one row.
stage.style.cssText =
  'position: fixed; inset: 0; display: grid; grid: 100% / 50% 50%; background: var(--ground)';

const twoFilms = {
  show: async (films: Record<string, StoredFlow>) => {
    // The session has to be there before the flows are made, because they ask it for the user.
    await hydrateAuth();
    // Flows are made here and not in the card, so a new render of a card keeps its flow.
    const cards = Object.entries(films).map(([id, film]) => (
      <Card key={id} id={id} flow={openChapter(id, film)} />
    ));
    createRoot(stage).render(cards);
  },
  /** As it would be opened now. */
  stored: (id: string): StoredFlow => openChapter(id).film.getState(),
};

declare global {
  interface Window {
    twoFilms: typeof twoFilms;
  }
}

window.twoFilms = twoFilms;
