/*
 * Draws the column of heads beside the lanes: one for each shown song, and a row that opens or
 * closes the second place while there are fewer than two. Which song is selected and whether the
 * second place is open live in the desk's view store, which the stage reads as well, so heads and
 * lanes stay in step. Swapping and removing go through the desk's edits, replacing through its
 * browse.
 */
import { Plus, X } from 'lucide-react';
import type { Song } from '../../../../common/films/songs.ts';
import { withoutSong, withSongsSwapped } from '../../../film/model/song-list.ts';
import { Button, IconButton } from '../../../kit/controls.tsx';
import { AUDIO_FILE_PATTERN } from '../../../media/file-kinds.ts';
import { songUsedLength } from '../../../media/playing/model/song-lengths.ts';
import { formatMinutesSeconds } from '../../../shared/format.ts';
import { useDesk, useIsBeingRead, useShownSongs, useView } from '../song-desk.ts';

const SongHead = ({ song, index }: { song: Song; index: number }) => {
  const { view, edits, browse } = useDesk();
  // The selection is a place in the list, not a song: another song put at the same index is
  // selected in its turn.
  const isSelected = useView((state) => state.selected === index);
  const isBeingRead = useIsBeingRead(song);
  // One swap button serves the pair, so it sits in the first head; a single song has nothing to
  // change places with.
  const canSwap = useShownSongs().length > 1 && index === 0;
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: its buttons select it as well
    // biome-ignore lint/a11y/noStaticElementInteractions: as above
    <section
      className="music-head"
      data-selected={isSelected}
      onClick={() => view.setState({ selected: index })}
    >
      <span className="caps">SONG {index + 1}</span>
      {/* A film that was a chapter's calls its song by its file. */}
      <h2 title={song.path}>{song.name.replace(AUDIO_FILE_PATTERN, '')}</h2>
      <p>
        {isBeingRead ? 'Reading the song…' : `${formatMinutesSeconds(songUsedLength(song))} used`}
      </p>
      <footer>
        {canSwap && (
          <Button size="small" title="Swap songs" onClick={() => edits.change(withSongsSwapped)}>
            Swap
          </Button>
        )}
        <Button size="small" onClick={() => void browse(index)}>
          Replace
        </Button>
        <IconButton
          size="small"
          label={`Remove song ${index + 1}`}
          onClick={() => edits.change((songs) => withoutSong(songs, index))}
        >
          <X aria-hidden="true" />
        </IconButton>
      </footer>
    </section>
  );
};

/** The place of a second song: a low row until it is wanted. */
const SecondHead = () => {
  const { view } = useDesk();
  // The second lane in the stage reads the same flag, so this button opens and closes both
  // together.
  const isOpen = useView((state) => state.isSecondOpen);
  return (
    <button
      type="button"
      className="music-head"
      data-collapsed={!isOpen}
      aria-expanded={isOpen}
      aria-label="Second song"
      onClick={() => view.setState({ isSecondOpen: !isOpen })}
    >
      {isOpen ? (
        <>
          <h2>Second song</h2>
          <p>MP3 · WAV · M4A</p>
        </>
      ) : (
        <>
          <Plus aria-hidden="true" />
          Second song
        </>
      )}
    </button>
  );
};

/** Beside each lane, whose song it is. */
export const Heads = () => {
  // With two songs the second row is a song's own head and the toggle is gone, whatever the open
  // flag says.
  const songs = useShownSongs();
  return (
    <div className="music-heads">
      {songs.map((song, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a head belongs to its lane
        <SongHead key={index} song={song} index={index} />
      ))}
      {songs.length < 2 && <SecondHead />}
    </div>
  );
};
