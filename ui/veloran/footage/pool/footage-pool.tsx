/*
 * Creates the pool once per mounted component and shares it through the context with the palette
 * bar, the notices and the grid. Properties of the host flow in through `adopt` after each render;
 * the parts read the pool's stores and call its methods. What is shown depends on two facts,
 * whether there are clips and whether an import runs. The container element is handed to
 * `pool.open` and the lasso, which work on it until the component unmounts.
 */
import './footage-pool.css';
import { type DragEvent, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { Spinner } from '../../../kit/controls.tsx';
import { CapacityNotice } from './capacity-notice.tsx';
import { ClipGrid } from './clip-grid.tsx';
import { PoolContext, useClips, usePool, usePoolState } from './context.ts';
import { EmptyPool } from './empty-pool.tsx';
import { followLasso } from './lasso.ts';
import { ownSections } from './own-sections.ts';
import { PaletteBar } from './palette-bar.tsx';
import { createPool } from './pool.ts';
import { OfflineBanner, PoolActions } from './pool-actions.tsx';
import { PoolLoadingOverlay } from './pool-loading.tsx';
import type { FootagePoolProps } from './props.ts';

const ImportProgress = ({ inline }: { inline: boolean }) => {
  const progress = usePoolState((state) => state.progress);
  const hasClips = useClips().length > 0;
  if (!progress) return null;
  // The overlay gets the progress itself, whereas the inline line only says that something is
  // going on.
  if (!inline) return <PoolLoadingOverlay {...progress} />;
  return (
    <p className={`hm-footage-loading ${hasClips ? 'has-clips' : ''}`} role="status">
      <Spinner /> Preparing your footage
    </p>
  );
};

const acceptFiles = (event: DragEvent) => {
  // Dragged text or page elements carry no `Files` type and are left to the browser's own
  // handling.
  if (!event.dataTransfer.types.includes('Files')) return;
  // A browser allows a drop only where the default of `dragover` was cancelled.
  event.preventDefault();
  event.dataTransfer.dropEffect = 'copy';
};

const PoolScreen = (props: FootagePoolProps) => {
  const {
    allowAdd = true,
    allowSectionAdd = true,
    compactDropCopy = false,
    compactLayout = false,
    showSelectionHint = false,
    inlineLoading = false,
    recommendationsEnabled = false,
    capacityShortages = [],
    capacityAttention = false,
    generateLabel = 'Generate',
  } = props;
  const pool = usePool();
  const hasClips = useClips().length > 0;
  // Selects a boolean instead of the progress, so this component renders when an import starts or
  // ends and not at each step of it. It also keeps the empty pool from showing while the first
  // files come in.
  const isImporting = usePoolState(({ progress }) => progress !== null);
  return (
    <>
      <ImportProgress inline={inlineLoading} />
      {(hasClips || allowSectionAdd) && (
        <div className="mp-sticky">
          <PaletteBar
            allowSectionAdd={allowSectionAdd}
            projectSections={props.projectSections}
            compactDropCopy={compactDropCopy}
            onGenerate={props.onGenerate}
            generateLabel={generateLabel}
            generateDisabled={props.generateDisabled}
          />
          {hasClips && capacityShortages.length > 0 && (
            <CapacityNotice
              capacityShortages={capacityShortages}
              capacityAttention={capacityAttention}
              isOnlySection={props.sections?.length === 1}
              onAdjustSections={props.onAdjustSections}
            />
          )}
        </div>
      )}
      {!hasClips && !isImporting && (
        <EmptyPool
          allowAdd={allowAdd}
          compactDropCopy={compactDropCopy}
          compactLayout={compactLayout}
        />
      )}
      {hasClips && (
        // biome-ignore lint/a11y/noStaticElementInteractions: files are dropped onto it
        <div
          className="mp-clips"
          data-compact={compactLayout}
          onDragOver={allowAdd ? acceptFiles : undefined}
          onDrop={(event) => {
            // Without this the browser may open the dropped file in place of the page.
            event.preventDefault();
            // The drop is handled here, so drop handlers of surrounding elements must not take the
            // same files again.
            event.stopPropagation();
            void pool.dropFootage(event.dataTransfer);
          }}
        >
          <PoolActions allowAdd={allowAdd} showSelectionHint={showSelectionHint} />
          <OfflineBanner />
          <ClipGrid
            compact={compactLayout}
            takesWhole={props.takesWhole}
            qualityReview={recommendationsEnabled ? props.qualityReview : null}
          />
        </div>
      )}
    </>
  );
};

/** The footage of a film: every clip, to be tagged, marked, added and removed. */
export const FootagePool = (props: FootagePoolProps) => {
  const container = useRef<HTMLDivElement>(null);
  // The initializer runs for the first properties only. A pool created at each render would lose
  // its undo history and selection.
  const [pool] = useState(() => createPool(props, ownSections));
  // Has no dependency list on purpose of reach: it runs after every render, so the pool's
  // callbacks and files are those last passed in. As a layout effect it also runs before the
  // effect below opens the pool.
  useLayoutEffect(() => pool.adopt(props));
  useEffect(() => {
    // The ref is set by the time effects run, since the container is drawn in every case.
    const shown = container.current as HTMLElement;
    // Both calls return their own stop function, and the cleanup has to call the two of them.
    const stops = [pool.open(shown), followLasso(pool, shown)];
    return () => {
      for (const stop of stops) stop();
    };
  }, [pool]);
  return (
    <PoolContext value={pool}>
      <div ref={container} className="mp-pool" tabIndex={-1}>
        <PoolScreen {...props} />
      </div>
    </PoolContext>
  );
};
