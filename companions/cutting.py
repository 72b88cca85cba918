"""What the companions share: they find shots to the beat of a song and make films of them."""

import array
import os
import shutil
import subprocess
import sys
import tempfile
from typing import Callable, List, NamedTuple, Tuple

FPS = 25

# A playlist under the name of a clip would bring in other files of this computer.
CLIP_FORMATS = "mov,matroska,mpegts,mxf"
SONG_FORMATS = "mp3,wav,aac,flac,ogg,aiff,mov,matroska"

# The application knows the stages by these words.
STARTING, SCANNING, SELECTING, RENDERING, COMPLETE = "מתחיל", "סורק", "קטע", "יוצר", "הושלם"

Tell = Callable[[float, str], None]


class Shot(NamedTuple):
    path: str
    start: float
    """Seconds into the clip."""
    seconds: float


# How a clip of any shape fills a film: whole, with black beside it, or cropped to stand upright.
WIDE = "scale=1920:1080:force_original_aspect_ratio=decrease,pad=1920:1080:-1:-1"
UPRIGHT = "crop='min(iw,ih*9/16)':'min(ih,iw*16/9)',scale=1080:1920"


def speak_utf8() -> None:
    for stream in (sys.stdout, sys.stderr):
        stream.reconfigure(encoding="utf-8")


def tell(percent: float, stage: str) -> None:
    print(f"PROGRESS_PCT:{round(percent)} {stage}", flush=True)


def ffmpeg(*arguments: str, **options) -> bytes:
    command = ["ffmpeg", "-nostdin", "-y", "-v", "error", *arguments]
    return subprocess.run(command, check=True, stdout=subprocess.PIPE, **options).stdout


def clip(path: str) -> List[str]:
    return ["-format_whitelist", CLIP_FORMATS, "-i", os.path.abspath(path)]


def song(path: str) -> List[str]:
    return ["-format_whitelist", SONG_FORMATS, "-i", os.path.abspath(path)]


def seconds_of(path: str) -> float:
    """0 for what has no picture or cannot be read."""
    wanted = ["-select_streams", "v:0", "-show_entries", "stream=width:format=duration"]
    command = ["ffprobe", "-v", "error", *wanted, "-of", "default=nk=1:nw=1", *clip(path)]
    answer = subprocess.run(command, stdout=subprocess.PIPE, check=False).stdout.split()
    try:
        return float(answer[-1]) if len(answer) > 1 else 0
    except ValueError:
        return 0


def loudness_rises(music: str) -> Tuple[List[int], float]:
    """By how much the music grows louder in each step, and the seconds of a step."""
    rate, step = 8000, 160
    sound = array.array("h")
    sound.frombytes(ffmpeg(*song(music), "-ac", "1", "-ar", str(rate), "-f", "s16le", "-"))
    if sys.byteorder == "big":
        sound.byteswap()
    levels = [sum(map(abs, sound[at : at + step])) for at in range(0, len(sound), step)]
    return [max(0, now - before) for before, now in zip([0, *levels], levels)], step / rate


def cut_lengths(music: str, pace: float) -> List[float]:
    """Seconds of the film's shots: about the pace, each cut on the strongest beat near it."""
    rises, step = loudness_rises(music)
    reach = int(pace / 4 / step)
    count = max(1, round(len(rises) * step / pace))
    cuts = [0]
    for index in range(1, count):
        middle = int(index * pace / step)
        near = range(middle - reach, min(middle + reach + 1, len(rises)))
        cuts.append(max(near, key=lambda at: (rises[at], -abs(at - middle)), default=middle))
    frames = [round(cut * step * FPS) for cut in [*cuts, len(rises)]]
    return [(end - start) / FPS for start, end in zip(frames, frames[1:])]


def lead_of(shot: Shot) -> float:
    """Camcorders write streams without an index: FFmpeg finds a picture behind the moment."""
    return min(shot.start, 5) if shot.path.lower().endswith((".mts", ".m2ts")) else 0


def render_shot(shot: Shot, shape: str, target: str) -> None:
    frames = round(shot.seconds * FPS)
    lead = lead_of(shot)
    filters = [
        f"trim=start={lead},setpts=PTS-STARTPTS,fps={FPS}",
        shape,
        "setsar=1,format=yuv420p",
        # A clip that ends early holds its last picture.
        f"tpad=stop_mode=clone:stop={frames},trim=end_frame={frames}",
    ]
    place = ["-ss", f"{shot.start - lead:.3f}", "-t", f"{lead + shot.seconds + 0.1:.3f}"]
    encoder = ["-c:v", "libx264", "-preset", "superfast", "-crf", "20"]
    ffmpeg(*place, *clip(shot.path), "-an", "-vf", ",".join(filters), *encoder, target)


def render_film(shots: List[Shot], shape: str, music: str, target: str, report: Tell) -> None:
    """Makes the film beside its target first: a run that is stopped leaves no half film."""
    work = tempfile.mkdtemp(prefix=".cutting-", dir=os.path.dirname(target))
    try:
        names = [f"{index}.mp4" for index in range(len(shots))]
        for index, (shot, name) in enumerate(zip(shots, names)):
            report(10 + 85 * index / len(shots), RENDERING)
            render_shot(shot, shape, os.path.join(work, name))
        with open(os.path.join(work, "shots.txt"), "w", encoding="utf-8") as shots_list:
            shots_list.writelines(f"file {name}\n" for name in names)
        film = os.path.join(work, "film.mp4")
        pictures = ["-f", "concat", "-auto_convert", "0", "-i", "shots.txt"]
        streams = ["-map", "0:v", "-map", "1:a:0", "-c:v", "copy", "-c:a", "aac", "-shortest"]
        ffmpeg(*pictures, *song(music), *streams, "-movflags", "+faststart", film, cwd=work)
        os.replace(film, target)
    finally:
        shutil.rmtree(work, ignore_errors=True)
    report(100, COMPLETE)
