/*
 * Shows one camera of the multicam setup as a row with its name, role, file count and length, and
 * a pool of its clips. The files come from the camera, the movie's record and the setup's state,
 * merged by cameraFootage. Edits go the other way: each handler calls the setup with the camera's
 * index, and the row renders again from the changed stores. Only whether the row is open is kept
 * here.
 */
import './camera-row.css';
import { ChevronDown, ChevronRight, X } from 'lucide-react';
import { useMemo, useState } from 'react';
import { useStore } from 'zustand';
import type { CameraRole, MulticamCamera } from '../../../common/projects/full-movie-project.ts';
import { Button, IconButton } from '../../kit/controls.tsx';
import { Menu } from '../../kit/menu.tsx';
import { useFileDrop } from '../../kit/use-file-drop.ts';
import { droppedPaths } from '../../media/dropped-files.ts';
import { withNotedSizes } from '../../media/noted-sizes.ts';
import { PosterTile } from '../../media/posters/poster-tile.tsx';
import { formatMinutesSeconds } from '../../shared/format.ts';
import { FootagePool } from '../../veloran/footage/pool/footage-pool.tsx';
import { useRecord } from '../context.ts';
import { CAMERA_ROLE_LABELS } from '../model/cameras.ts';
import { InlineRenameField } from '../screen/inline-rename-field.tsx';
import { weddingFootage } from '../wedding-footage.ts';
import { type CutSection, cameraFootage, cameraSections, lengthOf } from './camera-footage.ts';
import { CameraMessage } from './camera-message.tsx';
import { Checking, useIsChecked } from './checking.tsx';
import { useMulticam } from './context.ts';

/**
 * The primary role is not on offer, because it belongs to whichever camera stands first.
 */
const ROLES: CameraRole[] = ['angle', 'wide'];
/**
 * Posters appear only while the row is closed; an open one shows the clips in its pool.
 */
const SHOWN_POSTERS = 3;

interface Props {
  camera: MulticamCamera;
  /**
   * Place among the cameras, from 0. The first has a fixed role, and the button that removes a
   * camera appears from index 2 on, so the first two rows never have it.
   */
  index: number;
  section: CutSection;
}

/**
 * The place counts before the stored role: at index 0 the label is the primary one whatever the
 * camera says. Further down, a role other than wide is shown as angle, so a camera still marked
 * primary at index 1 reads as an angle.
 */
const Role = ({ camera: { name, role }, index }: Pick<Props, 'camera' | 'index'>) => {
  const { setup } = useMulticam();
  if (index === 0) return <span className="hm-tag">{CAMERA_ROLE_LABELS.primary}</span>;
  return (
    <Menu
      label="Camera role"
      items={ROLES.map((choice) => ({
        label: CAMERA_ROLE_LABELS[choice],
        onSelect: () => setup.setRole(index, choice),
      }))}
      trigger={(props) => (
        <button
          type="button"
          className="hm-role"
          title="Camera role"
          aria-label={`${name} role`}
          {...props}
        >
          {CAMERA_ROLE_LABELS[role === 'wide' ? role : 'angle']}
          <ChevronDown aria-hidden="true" />
        </button>
      )}
    />
  );
};

/** A camera: one line, and below it its clips while it is open. */
export const MulticamCameraRow = ({ camera, index, section }: Props) => {
  const { setup } = useMulticam();
  // The index is read at the first render only. A row that moves to another place later stays open
  // or closed as it was.
  const [isOpen, setOpen] = useState(index === 0);
  const library = useRecord(weddingFootage);
  const lengths = useStore(setup.state, (state) => state.lengths);
  const notes = useRecord((record) => record.sources);
  // Joining and sorting is repeated only when one of these inputs changes, so opening the row or
  // dragging files over it hands the pool the same list again.
  const footage = useMemo(
    () => withNotedSizes(cameraFootage(camera, library, { section, lengths }), notes),
    [camera, library, section, lengths, notes],
  );
  // Goes to the pool and also back to setSections as what was known, so that a change can be told
  // from the sections that were on show.
  const sections = cameraSections(camera, library, section);
  // This flag is not tied to a camera and disables the button for choosing files in every row. The
  // next one asks for this camera's id and puts the spinner in place of the count.
  const isChecking = useStore(setup.state, (state) => state.isChecking);
  const isChecked = useIsChecked(camera.id);
  const { name } = camera;
  // Null while a duration is missing. The row then gives the number of files without a total, not
  // a sum that is too small.
  const length = lengthOf(footage);
  const count = `${footage.length} file${footage.length === 1 ? '' : 's'}`;

  const { isOver, zone } = useFileDrop({
    onDrop: (dropped) => void setup.addCameraFiles(index, droppedPaths(dropped)),
  });

  return (
    <section
      aria-label={name}
      className={`hm-row ${isOver ? 'hm-row-drop' : ''}`}
      // Its clips would take what is dropped for footage of the whole day.
      onDragOverCapture={zone.onDragOver}
      onDragLeave={zone.onDragLeave}
      onDropCapture={zone.onDrop}
    >
      <header className="hm-rowhead">
        <IconButton
          size="small"
          label={isOpen ? `Close ${name}` : `Open ${name}`}
          aria-expanded={isOpen}
          onClick={() => setOpen(!isOpen)}
        >
          {isOpen ? <ChevronDown aria-hidden="true" /> : <ChevronRight aria-hidden="true" />}
        </IconButton>
        <InlineRenameField
          value={name}
          className="hm-cameraname"
          onType={(typed) => setup.renameCamera(index, typed)}
          onChange={(next) => setup.renameCamera(index, next)}
        />
        <Role camera={camera} index={index} />
        {isChecked ? (
          <Checking />
        ) : (
          <span className="hm-meta">
            {footage.length > 0 ? count : 'No files yet'}
            {length !== null && ` · ${formatMinutesSeconds(length)}`}
          </span>
        )}
        {!isOpen && (
          <span className="hm-thumbs" aria-hidden="true">
            {footage.slice(0, SHOWN_POSTERS).map(({ path }) => (
              <span key={path}>
                <PosterTile path={path} clipId={path} lazy />
              </span>
            ))}
          </span>
        )}
        {index > 1 && (
          <IconButton
            className="hm-removecamera"
            size="small"
            label="Remove this camera"
            onClick={() => setup.removeCamera(index)}
          >
            <X aria-hidden="true" />
          </IconButton>
        )}
        <Button
          size="small"
          disabled={isChecking}
          onClick={() => {
            // Opens at once, without waiting for the choice, so the pool is in view when the files
            // arrive.
            setOpen(true);
            void setup.chooseCameraFiles(index);
          }}
        >
          Choose files
        </Button>
      </header>
      <CameraMessage cameraId={camera.id} />
      <div className="hm-pool" hidden={!isOpen} data-empty={footage.length === 0}>
        <FootagePool
          files={footage}
          onFilesChange={(files, moved) => setup.setFootage(index, files, moved)}
          sections={sections}
          onSectionsChange={(next) => setup.setSections(index, next, { library, known: sections })}
          projectSections={library.sections}
          removeSectionFiles
          takesWhole
          allowAdd={false}
          compactDropCopy
          compactLayout
          inlineLoading
        />
      </div>
    </section>
  );
};
