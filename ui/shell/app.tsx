import './app.css';
import { useEffect, useLayoutEffect } from 'react';
import { addToast } from '../kit/toasts.tsx';
import { followHdRenders } from '../mediapool/background-hd.ts';
import { followPageEnd, leaveMediaPoolRun } from '../mediapool/generate.ts';
import { followFoundFolders } from '../mediapool/moved-footage.ts';
import { NewProjectDialog } from '../mediapool/new-project-dialog.tsx';
import { followMediaPool } from '../mediapool/saving.ts';
import { followNextFilm, forgetEndedJobs } from '../mediapool/watch-again.ts';
import { followProjectsAndJobs } from '../projects/jobs/projects-and-jobs.ts';
import { followMovedReels } from '../reels/picker/moved-reels.ts';
import { endInterruptedReels } from '../reels/templates/interrupted-reels.ts';
import { AccountMenu } from '../service/account-menu.tsx';
import { SignInGate } from '../service/sign-in/sign-in-gate.tsx';
import { AppHeader } from './app-header.tsx';
import { BackgroundRuns } from './background-runs.tsx';
import { CommandPalette } from './command-palette.tsx';
import { closePalette, followShortcuts, runCommand, usePalette } from './commands.ts';
import { tellOfExpiredSignIn } from './expired-sign-in.ts';
import { followLinks, openWaitingLink } from './links.ts';
import { localReels } from './local-reels.ts';
import { NavigationRail } from './navigation-rail.tsx';
import { reopenMovie } from './opening/open-project.ts';
import { goToView } from './opening/opens.ts';
import { keepPoolOpen } from './opening/reopen-pool.ts';
import { switchProduct } from './opening/switch-product.ts';
import { tellOfUnfinishedMovie } from './opening/unfinished-movie.ts';
import { tellOfUnfinishedPool } from './opening/unfinished-pool.ts';
import { areReelsEnabled, useProduct } from './product.ts';
import { followFilms } from './projects/saved-films.ts';
import { OpenQuestion } from './question.tsx';
import { followShownProduct } from './shown-product.ts';
import { enterSignedIn, restoreSignIn, signOut, useSignedIn } from './sign-in-state.ts';
import { FilmStatus } from './status/film-status.tsx';
import { MediaPoolStatus } from './status/media-pool-status.tsx';
import { ReelStatus } from './status/reel-status.tsx';
import { StatusSidebar } from './status/status-sidebar.tsx';
import { showView, useView } from './view.ts';
import { Workspace } from './workspace.tsx';

const Header = () => {
  const { mode, loading } = useProduct();
  const { view } = useView();
  return (
    <AppHeader
      onLogoClick={() => showView('product')}
      productMode={mode}
      loadingProduct={loading}
      onProductChange={switchProduct}
      reelsEnabled={areReelsEnabled()}
      rightSlot={
        <>
          {view === 'product' && (mode === 'highlights' || mode === 'full-movie') && <FilmStatus />}
          {/* Templates tell on their cards what is being made. */}
          {view === 'product' && mode === 'reels' && !areReelsEnabled() && <ReelStatus />}
          {view === 'product' && mode === 'media-pool' && <MediaPoolStatus />}
          <AccountMenu
            onSignOut={signOut}
            onError={(message) => addToast({ message, type: 'error' })}
          />
        </>
      }
    />
  );
};

const Palette = () => (
  <CommandPalette open={usePalette().open} onClose={closePalette} onSelect={runCommand} />
);

/** The media pool's work, which goes on behind the other products. */
const followMediaPoolWork = (): (() => void) => {
  const stops = [
    ...[followMediaPool(), followFoundFolders(), followHdRenders()],
    ...[followPageEnd(), followNextFilm(), forgetEndedJobs()],
  ];
  return () => {
    for (const stop of stops) stop();
    leaveMediaPoolRun();
  };
};

/** The window of somebody who is signed in: the products have it to themselves. */
const Frame = () => {
  const { view } = useView();
  const isProduct = view === 'product';
  // The last lists are there before the first paint.
  useLayoutEffect(followProjectsAndJobs, []);
  useEffect(followFilms, []);
  useEffect(followMediaPoolWork, []);
  useEffect(localReels.follow, []);
  useEffect(() => followMovedReels(localReels), []);
  useEffect(endInterruptedReels, []);
  useEffect(followShortcuts, []);
  useEffect(followShownProduct, []);
  useEffect(openWaitingLink, []);
  useEffect(() => void reopenMovie(), []);
  useEffect(tellOfUnfinishedMovie, []);
  useEffect(tellOfUnfinishedPool, []);
  useEffect(keepPoolOpen, []);
  useEffect(tellOfExpiredSignIn, []);
  return (
    <div className="app-frame">
      <Header />
      <div className="app-row">
        {!isProduct && <NavigationRail active={view} onSelect={goToView} />}
        <Workspace />
        {!isProduct && <StatusSidebar />}
      </div>
      <BackgroundRuns />
      <Palette />
      <NewProjectDialog onNew={() => showView('product')} />
      <OpenQuestion />
    </div>
  );
};

export const App = () => {
  const signedIn = useSignedIn((state) => state.signedIn);
  useEffect(restoreSignIn, []);
  useEffect(followLinks, []);
  if (signedIn === null) return <div className="app-waiting" aria-hidden="true" />;
  return signedIn ? <Frame /> : <SignInGate onAuthed={enterSignedIn} />;
};
