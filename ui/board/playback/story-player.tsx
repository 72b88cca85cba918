import '../../media/playing/film-video.css';
import { type SyntheticEvent, useEffect, useRef } from 'react';
import { useStore } from 'zustand';
import { hasColor } from '../../../common/picture/color-grade.ts';
import { GradeFilter } from '../../media/grade-filter.tsx';
import { useBoard, useFilm } from '../context.ts';
import type { FilmEntry } from '../model/film-entries.ts';
import { previewedSlot } from '../model/preview-entries.ts';
import { cutPicture } from '../model/shot-picture.ts';
import type { StorySlot } from '../model/story-slots.ts';
import { playStoryShots } from './story-shots.ts';
import { useFilmMusic } from './use-film-music.ts';

/** The pictures follow the song; while they play, smaller differences are not worth a jump. */
const MOST_APART = 0.14;
/** Half a frame: they stand where the song stands. */
const SAME_FRAME = 0.02;
const AT_END = 0.04;

/** The shots themselves, where no preview could be made of them. */
const StoryShots = () => {
  const board = useBoard();
  const canvas = useRef<HTMLCanvasElement>(null);
  useEffect(() => {
    if (canvas.current) return playStoryShots(board, canvas.current);
  }, [board]);
  return <canvas ref={canvas} className="film-video" />;
};

const COLORS = 'vel-storycolors';

/** Hears of each picture that a video shows, by its second, until the returned function is called. */
const followPictures = (video: HTMLVideoElement, see: (time: number) => void): (() => void) => {
  const hear: VideoFrameRequestCallback = (_now, { mediaTime }) => {
    see(mediaTime);
    request = video.requestVideoFrameCallback(hear);
  };
  let request = video.requestVideoFrameCallback(hear);
  return () => video.cancelVideoFrameCallback(request);
};

/** What is seen before anything plays: the couple outdoors, if it was filmed. */
const openingShot = (slots: StorySlot[]): FilmEntry | null => {
  const shots = slots.flatMap(({ shot }) => shot ?? []);
  return shots.find(({ sectionId }) => sectionId.includes('outdoor')) ?? shots[0] ?? null;
};

/** Plays what would be rendered: the song is the clock, and the pictures keep up with it. */
export const StoryPlayer = () => {
  const { story, monitor, shown, preview } = useBoard();
  const { status, url, settingsKey } = useStore(story.state);
  const grade = useFilm(({ boardEdits }) => settingsKey && boardEdits.shotColors?.[settingsKey]);
  const isGraded = hasColor(grade);
  const video = useRef<HTMLVideoElement>(null);
  const { url: songUrl, trimStart, goOn } = useFilmMusic();

  useEffect(() => story.follow(), [story]);
  useEffect(() => {
    if (url && video.current)
      return followPictures(video.current, (time) =>
        story.see(previewedSlot(story.film().slots, time)?.shot),
      );
  }, [story, url]);
  useEffect(() => {
    const first = openingShot(story.film().slots);
    if (first) preview.show(cutPicture(shown.getState(), first));
    return preview.end;
  }, [story, shown, preview]);
  const keepUp = ({ currentTarget: audio }: SyntheticEvent<HTMLAudioElement>) => {
    const { length } = story.film();
    const clock = audio.currentTime - trimStart;
    const isOver = length > 0 && clock >= length;
    if (isOver) audio.pause();
    const playing = !audio.paused && !audio.ended && !isOver;
    monitor.report({ current: Math.max(0, Math.min(clock, length)), duration: length, playing });
    const { current: pictures } = video;
    if (!pictures?.src) return;
    const behind = clock - pictures.currentTime;
    if (Math.abs(behind) > (playing ? MOST_APART : SAME_FRAME)) pictures.currentTime = clock;
    // The rest is made up for without a jump.
    else pictures.playbackRate = 1 + 2 * behind;
    if (playing) pictures.play().catch(() => {});
    else pictures.pause();
  };

  /** From the beginning again, when it was heard to its end. */
  const begin = (event: SyntheticEvent<HTMLAudioElement>) => {
    const audio = event.currentTarget;
    const clock = audio.currentTime - trimStart;
    if (clock < 0 || clock >= story.film().length - AT_END) audio.currentTime = trimStart;
    keepUp(event);
  };

  return (
    <div className="vel-dockplayer" style={{ filter: isGraded ? `url(#${COLORS})` : undefined }}>
      {isGraded && <GradeFilter id={COLORS} grade={grade} />}
      {status === 'building' && !url && 'Preparing the preview…'}
      {status === 'error' && <StoryShots />}
      {url && (
        <video
          ref={video}
          className="film-video"
          src={url}
          muted
          playsInline
          onLoadedData={({ currentTarget: pictures }) => {
            pictures.currentTime = Math.max(0, monitor.time() - trimStart);
          }}
        />
      )}
      {songUrl && (
        // biome-ignore lint/a11y/useMediaCaption: it is music
        <audio
          ref={monitor.attach}
          src={songUrl}
          preload="metadata"
          onLoadedMetadata={goOn}
          onPlay={begin}
          onPause={keepUp}
          onEnded={keepUp}
          onTimeUpdate={keepUp}
          onSeeked={keepUp}
        />
      )}
    </div>
  );
};
