/*
 * Builds one page that shows the kit's parts together, filled from constant lists and a small
 * bridge object. Kit lays out the header, step rail, stage, dock and status column, and stacks the
 * sections on the stage. Sections that react to input hold their own state, so a choice in one
 * leaves the others alone. The last statements run in a needed order: the bridge and the theme are
 * set first, then Kit is rendered, and a toast is added.
 */
import '../../ui/styles/base.css';
import '../../ui/shell/app.css';
import { Download, Ellipsis, Film, Maximize2, Monitor, Pencil, Trash2 } from 'lucide-react';
import { type ReactNode, useRef, useState } from 'react';
import { createRoot } from 'react-dom/client';
import type { DesktopBridge } from '../../common/bridge/table.ts';
import { Badge } from '../../ui/kit/badge.tsx';
import { ChildWindow } from '../../ui/kit/child-window/child-window.tsx';
import { Chip } from '../../ui/kit/chip.tsx';
import { Choice } from '../../ui/kit/choice.tsx';
import { ColorSwatches } from '../../ui/kit/color-swatches.tsx';
import { ConfirmDialog } from '../../ui/kit/confirm-dialog.tsx';
import { Button, IconButton, Progress, Spinner } from '../../ui/kit/controls.tsx';
import { Dock, DockButton } from '../../ui/kit/dock.tsx';
import { EmptyState } from '../../ui/kit/empty-state.tsx';
import { ErrorCard } from '../../ui/kit/error-card.tsx';
import { NumberField, TextField } from '../../ui/kit/fields.tsx';
import { FloatingWindow } from '../../ui/kit/floating-window.tsx';
import { FootageStrip } from '../../ui/kit/footage-strip.tsx';
import { Menu } from '../../ui/kit/menu.tsx';
import {
  MonitorFoot,
  Monitor as MonitorWindow,
  PlayedShare,
} from '../../ui/kit/monitor/monitor.tsx';
import { createMonitorPlace } from '../../ui/kit/monitor/monitor-place.ts';
import { PageHead } from '../../ui/kit/page-head.tsx';
import { PlayButton } from '../../ui/kit/play-button.tsx';
import { ProjectsPanel } from '../../ui/kit/projects-panel.tsx';
import { Slider } from '../../ui/kit/slider.tsx';
import { StepRail } from '../../ui/kit/step-rail.tsx';
import { Tabs } from '../../ui/kit/tabs.tsx';
import { ToastStack } from '../../ui/kit/toast-stack.tsx';
import { addToast } from '../../ui/kit/toasts.tsx';
import { Toggle } from '../../ui/kit/toggle.tsx';
import { SoundFile } from '../../ui/media/playing/sound-file.tsx';
import { followBand } from '../../ui/media/tiles/band.ts';
import { ClipCard } from '../../ui/media/tiles/clip-card.tsx';
import { layOutTiles, type TileShape, tilesInBox } from '../../ui/media/tiles/model/tile-layout.ts';
import { TileGrid } from '../../ui/media/tiles/tile-grid.tsx';
import { ProcessingCard, UploadCompleteCard } from '../../ui/projects/runs/run-cards.tsx';
import { AccountMenu } from '../../ui/service/account-menu.tsx';
import { AppHeader } from '../../ui/shell/app-header.tsx';
import { StatusBlock, StatusColumn } from '../../ui/shell/status/status-column.tsx';
import { StatusLine } from '../../ui/shell/status/status-line.tsx';

/** Every part of the kit in use, to be looked at: `#light` in its address shows the light theme. */

const picture = new URL('../../ui/service/sign-in/welcome-bg.jpg', import.meta.url).href;
/**
 * The query makes 24 different addresses, from ?0 to ?23, out of one image file, so a strip gets a
 * distinct string for each picture.
 */
const pictures = Array.from({ length: 24 }, (_, place) => `${picture}?${place}`);

/**
 * With "as const" the ids keep their literal types, from which Kit takes the type of its current
 * step; a misspelled id then fails the type check.
 */
const steps = [
  { id: 'song', label: 'Song' },
  { id: 'footage', label: 'Footage' },
  { id: 'sections', label: 'Sections' },
  { id: 'tag', label: 'Tag', locked: true },
  { id: 'export', label: 'Export', locked: true },
] as const;

/**
 * Choices takes the type of its chosen tab from these ids. The last tab has no count, which shows
 * a tab without a number beside the ones that have it.
 */
const tabs = [
  { id: 'highlights', label: 'Highlights', count: 9 },
  { id: 'movie', label: 'Full movie', count: 4 },
  { id: 'reels', label: 'Reels' },
] as const;

const speeds = [0.5, 1, 2].map((value) => ({ value, label: `${value}x` }));

/**
 * Order and names both matter. Names serve as keys and mark the active chip, so they must differ.
 * Choices passes the colors from index 3 on as used, and Tiles picks a tag color with the clip's
 * id modulo 7: ids 0 to 4 get a color, while 5 and 6 run past the end of the list and stay without
 * one.
 */
const sections = [
  { name: 'Preparation', color: '#48b7ea', count: 10 },
  { name: 'Outdoor', color: '#e89350', count: 11 },
  { name: 'Reception', color: '#44c99c', count: 10 },
  { name: 'Ceremony', color: '#e5787b', count: 7 },
  { name: 'Party', color: '#b788ed', count: 11 },
];

/**
 * Kit names the first of these as the current project by its id, "noa", so a change of that id has
 * to be made there too.
 */
const projects = [
  { id: 'noa', name: 'Noa & Daniel', note: '64 files · 30 Dec', ready: false },
  { id: 'maya', name: 'Maya & Tom', note: '212 files · 21 Dec', ready: true },
  { id: 'lia', name: 'Lia & Adam', note: 'Draft', ready: false },
];

/**
 * Serves wherever a part is given a handler but the page has no use for the answer.
 */
const nothing = () => {};

/**
 * The minmax(0, 1fr) column may become narrower than its content, so wide tiles or strips shrink
 * or scroll within the row; a plain 1fr would let them push the grid wider than the stage.
 */
const Row = ({ name, children }: { name: string; children: ReactNode }) => (
  <section style={{ display: 'grid', gridTemplateColumns: '88px minmax(0, 1fr)', gap: 16 }}>
    <h2 className="caps" style={{ lineHeight: '32px' }}>
      {name}
    </h2>
    <div style={{ display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: 8 }}>
      {children}
    </div>
  </section>
);

/**
 * The menu hands its trigger the props that connect the two. They are spread last on the icon
 * button, so they win over a prop of the same name written before them.
 */
const Buttons = () => (
  <>
    <Row name="Buttons">
      <Button kind="primary" size="large">
        Continue
      </Button>
      <Button kind="primary">Generate</Button>
      <Button>Files</Button>
      <Button kind="quiet">Remove</Button>
      <Button kind="danger">Delete</Button>
      <Button size="small">
        <Download aria-hidden="true" />
        Download mp4
      </Button>
      <Button size="small" disabled>
        <Spinner />
        Saving…
      </Button>
    </Row>
    <Row name="Icons">
      <IconButton label="Rename">
        <Pencil aria-hidden="true" />
      </IconButton>
      <IconButton label="Enlarge" size="small" disabled>
        <Maximize2 aria-hidden="true" />
      </IconButton>
      <PlayButton playing={false} />
      <PlayButton playing />
      <Menu
        label="More"
        trigger={(props) => (
          <IconButton label="More" {...props}>
            <Ellipsis aria-hidden="true" />
          </IconButton>
        )}
        items={[
          { label: 'Rename', icon: Pencil, onSelect: nothing },
          { label: 'Download mp4', icon: Download, hint: '84 MB', onSelect: nothing },
          {
            ...{ label: 'Delete project', icon: Trash2, danger: true },
            ...{ startsGroup: true, onSelect: nothing },
          },
        ]}
      />
    </Row>
  </>
);

const Choices = () => {
  // Both Tabs below read and set this one value, so a choice in either look moves the other as
  // well.
  const [tab, setTab] = useState<(typeof tabs)[number]['id']>('highlights');
  const [section, setSection] = useState('Reception');
  // Starts as the third section's color, while only the fourth and fifth are passed as used, so
  // the swatches show a chosen color that is not a used one. Choosing a chip does not change it.
  const [color, setColor] = useState('#44c99c');
  const [on, setOn] = useState(true);
  const [volume, setVolume] = useState(0.86);
  // Starts below the slider's origin of 0, in a range from -100 to 100, so the value lies on the
  // negative side at first. The output beside the slider shows the same number.
  const [tint, setTint] = useState(-18);
  const [speed, setSpeed] = useState(1);
  return (
    <>
      <Row name="Tabs">
        <Tabs label="Products" tabs={tabs} chosen={tab} onChoose={setTab} />
        <Tabs label="Product" look="segments" tabs={tabs} chosen={tab} onChoose={setTab} />
      </Row>
      <Row name="Chips">
        {sections.map(({ name, color, count }) => (
          <Chip
            key={name}
            color={color}
            count={count}
            active={name === section}
            onClick={() => setSection(name)}
          >
            {name}
          </Chip>
        ))}
      </Row>
      <Row name="Colors">
        <div style={{ width: 280 }}>
          <ColorSwatches
            label="Color"
            colors={sections.map(({ color }) => color)}
            used={sections.slice(3).map(({ color }) => color)}
            chosen={color}
            onChoose={setColor}
          />
        </div>
      </Row>
      <Row name="Values">
        <Toggle label="Show selected clips only" on={on} onChange={setOn} />
        <Toggle label="Music" on={false} disabled onChange={nothing} />
        <div style={{ width: 112 }}>
          <Slider label="Volume" value={volume} onChange={setVolume} />
        </div>
        <div style={{ width: 112 }}>
          <Slider
            label="Tint"
            value={tint}
            min={-100}
            max={100}
            step={1}
            origin={0}
            onChange={setTint}
          />
        </div>
        <output className="tabular">{tint}</output>
        <Choice label="Speed" options={speeds} chosen={speed} onChoose={setSpeed} />
      </Row>
    </>
  );
};

const Fields = () => {
  // Only the number is held here and passed back as the value; the two text fields keep what is
  // typed themselves.
  const [seconds, setSeconds] = useState(12);
  return (
    <Row name="Fields">
      <TextField label="Couple" placeholder="Add couple name" />
      <TextField label="E-mail" defaultValue="noa@" error="Enter the whole address." />
      <NumberField label="Seconds" value={seconds} min={0} max={60} onChange={setSeconds} />
    </Row>
  );
};

/**
 * Shows the tones and states next to each other without any state of its own. The two progress
 * bars differ in their value: 0.42 is a known share of 1, while null stands for work whose share
 * is not known.
 */
const Notices = () => (
  <>
    <Row name="Words">
      <Badge>Draft</Badge>
      <Badge tone="accent">Chosen</Badge>
      <Badge tone="good">Ready</Badge>
      <Badge tone="info">New</Badge>
      <Badge tone="warn">Offline</Badge>
      <Badge tone="bad">Failed</Badge>
      <span className="caps">Final cuts</span>
    </Row>
    <Row name="Progress">
      <div style={{ display: 'grid', flex: 1, gap: 12 }}>
        <Progress label="Uploading" value={0.42} />
        <Progress label="Analyzing" value={null} />
      </div>
    </Row>
    <Row name="Errors">
      <div style={{ display: 'grid', flex: 1, gap: 8 }}>
        <ErrorCard title="The upload was interrupted" action={<Button size="small">Retry</Button>}>
          Check your connection, then try again.
        </ErrorCard>
        <ErrorCard tone="warn">
          1 clip is offline. Connect the drive with the original files.
        </ErrorCard>
      </div>
    </Row>
  </>
);

/**
 * The first strip gets a lit share and a playhead moved 80 pixels to the right; the two are set
 * apart from each other. The second strip gets uneven lengths from 1 + (cut * 7) % 5, which run 1,
 * 3, 5, 2, 4 and then repeat, so none is 0.
 */
const Footage = () => (
  <Row name="Footage">
    <div style={{ position: 'relative', flex: 1 }}>
      <div style={{ display: 'grid', height: 96 }}>
        <FootageStrip pictures={pictures} lit={0.42} />
      </div>
      <div className="playhead" style={{ transform: 'translateX(80px)' }} />
    </div>
    <div style={{ display: 'grid', flexBasis: '100%', height: 72 }}>
      <FootageStrip pictures={pictures} lengths={pictures.map((_, cut) => 1 + ((cut * 7) % 5))} />
    </div>
  </Row>
);

/**
 * The grid and the band's layout must be given this same shape; with two different ones the band
 * would select other tiles than those it covers on the screen.
 */
const TILES: TileShape = { least: 155, gap: 6, aspect: 9 / 16 };
/**
 * Durations come from the id, so they are the same at each load: ids 0 to 3 get 5, 42, 79 and 26,
 * and the range is 5 to 94. Clips above 60 are given open as false and the rest as undefined, so
 * both kinds of card are in view.
 */
const clips = Array.from({ length: 1000 }, (_, id) => ({
  ...{ id, path: `/day/C${id}.MP4`, name: `C${id}.MP4`, duration: 5 + ((id * 37) % 90) },
}));

/** Clips are selected with a band, and one more by a click. */
const Tiles = () => {
  const grid = useRef<HTMLDivElement>(null);
  // Each change makes a new Set, because React compares by identity and would not render again for
  // a set that was changed in place.
  const [chosen, choose] = useState<ReadonlySet<number>>(new Set([1, 2]));
  return (
    <Row name="Tiles">
      <div
        style={{ flex: 1, height: 210, overflowY: 'auto' }}
        onPointerDown={({ nativeEvent: press }) => {
          const { current: tiles } = grid;
          // A press on a card is left to the card's own click, which adds that clip to the
          // selection; only a press between the cards starts a band.
          if (!tiles || (press.target as Element).closest('.mp-card')) return;
          // Worked out at each press from the present width, since the window may have been
          // resized after the last one.
          const layout = layOutTiles(TILES, tiles.clientWidth);
          // The scrolling box is taken to be the direct parent of the grid's element; an element
          // put between them would be scrolled in its place, to no effect.
          const area = tiles.parentElement as HTMLElement;
          // Grows in a straight line with the depth and is never less than 2: a depth of 3 gives
          // 2, 35 gives 14 and 70 gives 28.
          const speed = (depth: number) => Math.max(2, Math.ceil((28 * depth) / 70));
          // The band replaces the selection where a click adds to it. Without a box, new Set
          // receives the empty value itself and makes an empty set, so nothing stays selected.
          followBand(
            press,
            { tiles, scroll: { area, edge: 70, speed } },
            { hold: (box) => choose(new Set(box && tilesInBox(layout, clips.length, box))) },
          );
        }}
      >
        <TileGrid ref={grid} shape={TILES} count={clips.length}>
          {(from, to) =>
            clips
              .slice(from, to)
              .map((clip) => (
                <ClipCard
                  key={clip.id}
                  clip={clip}
                  index={clip.id}
                  offline={clip.id === 6}
                  tagColor={sections[clip.id % 7]?.color}
                  selected={chosen.has(clip.id)}
                  open={clip.duration > 60 ? false : undefined}
                  onClick={() => choose(new Set([...chosen, clip.id]))}
                  onToggleMoments={nothing}
                  onRemove={nothing}
                />
              ))
          }
        </TileGrid>
      </div>
    </Row>
  );
};

const Sound = () => (
  <Row name="Sound">
    <ul style={{ display: 'grid', flex: 1, gap: 4, maxWidth: 320, margin: 0, padding: 0 }}>
      <SoundFile path="/day/REC_0012.WAV" onRemove={nothing} />
      <SoundFile path="/day/REC_0013.WAV" place={2} onRemove={nothing} />
    </ul>
  </Row>
);

/**
 * A function, so that the place is worked out when it is called and follows a browser window that
 * has been moved: with the window at 100, 50 on the screen, the area starts at 300, 250.
 */
const area = () => ({ left: screenX + 200, top: screenY + 200, width: 360, height: 360 });

const Windows = () => {
  const [isOpen, setOpen] = useState(false);
  // Shared by the button in the title bar, the window's closing and a failure to open it. Each has
  // to set the state back, or the button would go on reading "Close Script" with no window there.
  const close = () => setOpen(false);
  return (
    <Row name="Windows">
      <Button onClick={() => setOpen(!isOpen)}>{isOpen ? 'Close Script' : 'Open Script'}</Button>
      {isOpen && (
        <ChildWindow name="script" title="Script" area={area} onClosed={close} onFailed={close}>
          <FloatingWindow title="Script" style={{ inset: 0 }} onClose={close}>
            <p style={{ padding: '0 16px' }}>A window of its own, filled by this page.</p>
          </FloatingWindow>
        </ChildWindow>
      )}
    </Row>
  );
};

/**
 * The played share and the monitor's foot both take these numbers, so they agree: 107 of 222 is
 * about 48 percent.
 */
const times = { current: 107, duration: 222 };
/**
 * Made once outside Player, so that a new render is given the same place and not a fresh one.
 */
const monitorPlace = createMonitorPlace();

/**
 * Stands still although it is marked as playing: the picture is an image, the times are constant
 * and the toggle does nothing.
 */
const Player = () => (
  <MonitorWindow
    place={monitorPlace}
    title="MONITOR · INTRO"
    played={<PlayedShare {...times} />}
    foot={
      <MonitorFoot playing onToggle={nothing} {...times}>
        <span className="caps">INTRO · FULL FILM</span>
      </MonitorFoot>
    }
    actions={
      <>
        <button type="button" className="caps">
          OPEN IN
        </button>
        <button type="button" className="caps">
          EXPORT VIDEO
        </button>
      </>
    }
  >
    <img src={picture} alt="" style={{ width: '100%', height: '100%', objectFit: 'cover' }} />
  </MonitorWindow>
);

const Empty = () => {
  // Either answer only closes the dialog, so it can be opened again and again.
  const [asking, ask] = useState(false);
  return (
    <Row name="Empty">
      <EmptyState
        icon={Film}
        title="No projects yet"
        action={<Button onClick={() => ask(true)}>Delete project</Button>}
      >
        Everything you make is saved here automatically
      </EmptyState>
      <ConfirmDialog
        open={asking}
        danger
        title="Delete project?"
        message="“Noa & Daniel” will be removed permanently."
        confirmLabel="Delete"
        onConfirm={() => ask(false)}
        onCancel={() => ask(false)}
      />
    </Row>
  );
};

/**
 * Progress is written in percent here, 42 and 64, unlike the 0.42 of the Progress bar above. The
 * elapsed 125 seconds are 2 minutes 5, and the 170 left are 2 minutes 50.
 */
const RunCards = () => (
  <Row name="Runs">
    <ProcessingCard
      currentStage="Uploading"
      progress={42}
      elapsedSec={125}
      etaSec={170}
      onCancel={nothing}
    />
    <UploadCompleteCard currentStage="Analyzing" progress={64} onCancel={nothing} />
  </Row>
);

/**
 * Shows an activity with a known percentage, while the status line in Kit's header is given null
 * for its own.
 */
const Status = () => (
  <StatusColumn status="processing" activity={{ word: 'Uploading', percent: 62 }}>
    <StatusBlock title="Last Export">
      <Button size="small">Watch</Button>
    </StatusBlock>
    <StatusBlock title="Output">
      <figure>
        <img src={picture} alt="" />
        <figcaption>05.12.2026 - Highlights.mp4</figcaption>
      </figure>
    </StatusBlock>
  </StatusColumn>
);

const Kit = () => {
  // The rail moves between steps through this value, but the stage shows the same sections at each
  // step. The error in the header depends on the address as it is during a render; a changed hash
  // alone causes none.
  const [step, setStep] = useState<(typeof steps)[number]['id']>('footage');
  return (
    <div className="app-frame">
      <AppHeader
        onProductChange={nothing}
        rightSlot={
          <>
            <StatusLine
              status="processing"
              activity={{ word: 'Analyzing', percent: null }}
              error={location.hash.includes('error') ? 'Not enough disk space.' : undefined}
            />
            <AccountMenu onSignOut={async () => {}} onError={nothing} />
          </>
        }
      />
      <div className="app-row">
        <main className="vel-root">
          <StepRail steps={steps} current={step} onStep={setStep} onBack={nothing}>
            <ProjectsPanel
              projects={projects}
              currentId="noa"
              onOpen={nothing}
              onRemove={nothing}
              onShowAll={nothing}
            />
            <Button kind="quiet" size="small" title="Start a new project">
              New project
            </Button>
          </StepRail>
          <section className="vel-stage" style={{ overflowY: 'auto' }}>
            <PageHead title="Add the footage" line="Upload all the files you want to use.">
              <Button kind="primary" size="large">
                Continue
              </Button>
            </PageHead>
            <div style={{ display: 'grid', gap: 16, padding: '0 16px 400px' }}>
              <Buttons />
              <Choices />
              <Fields />
              <Notices />
              <Footage />
              <Tiles />
              <Sound />
              <Windows />
              <Empty />
              <RunCards />
            </div>
          </section>
          <Dock>
            <DockButton open={false}>Storage</DockButton>
            <DockButton open>Rounds</DockButton>
            <DockButton open={false}>Color</DockButton>
            <DockButton open={false}>Revisions</DockButton>
            <DockButton open title="Monitor" aria-label="Show or hide monitor">
              <Monitor aria-hidden="true" />
            </DockButton>
          </Dock>
          <Player />
        </main>
        <Status />
      </div>
      <FloatingWindow
        title="Rounds"
        style={{ right: 256, bottom: 48, width: 280, height: 160 }}
        onGrab={nothing}
        onClose={nothing}
        actions={
          <IconButton label="Enlarge" size="small">
            <Maximize2 aria-hidden="true" />
          </IconButton>
        }
      >
        <p style={{ padding: '0 16px' }}>A panel above the page's work.</p>
      </FloatingWindow>
      <ToastStack />
    </div>
  );
};

// Parts that show footage ask the back-end for it.
const wave = Uint8Array.from(
  new Uint8Array(
    Float32Array.from({ length: 2000 }, (_, point) => {
      // Two sines multiplied give a fast ripple under slow swells, which fall to 0 about every 283
      // points. The absolute value keeps the result from 0 to 1.
      const loud = Math.abs(Math.sin(point / 90) * Math.sin(point * 7.3));
      // Even points lie above the middle line and odd ones below it, so neighbors form a high and
      // a low: point 100 gives about 0.82 and point 101 about -0.75. The 2000 floats are then
      // handed over as their 8000 bytes.
      return point % 2 === 0 ? loud : -loud;
    }).buffer,
  ),
);
// Set before the render, so that parts find it when they mount. Only these three methods exist,
// hence the cast through unknown; a part that calls another one fails until that method is added
// here.
window.desktopBridge = {
  // Answers with the same picture for each clip, so the made-up paths need no files behind them.
  generatePoster: async () => ({ posterPath: picture }),
  // Returns its argument unchanged, which suits the picture above, as that is a full address
  // already.
  pathToFileUrl: async (path: string) => path,
  audioWaveform: async () => ({ data: wave }),
} as unknown as DesktopBridge;

// Looks for the word anywhere in the hash, so "#light-error" turns on both the light theme and the
// header's error. It is read once, before the first render, and a later change needs a reload.
if (location.hash.includes('light')) document.documentElement.dataset.theme = 'light';
createRoot(document.getElementById('root') as HTMLElement).render(<Kit />);
// 1e8 milliseconds are almost 28 hours, so the toast does not run out while the page is being
// looked at.
addToast({ message: 'The film is ready', type: 'success', durationMs: 1e8 });
