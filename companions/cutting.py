"""What the companions share: they find shots to the beat of a song and make films of them."""

import math
import os
import shutil
import subprocess
import sys
import tempfile
from typing import Callable, Dict, List, NamedTuple, Tuple

import beats
from beats import Beat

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
SQUARE_PIXELS = "scale='trunc(iw*sar/2)*2':ih,setsar=1"
WIDE = (
    f"{SQUARE_PIXELS},scale=1920:1080:force_original_aspect_ratio=decrease:%s,pad=1920:1080:-1:-1"
)
UPRIGHT = f"{SQUARE_PIXELS},crop='min(iw,ih*9/16)':'min(ih,iw*16/9)',scale=1080:1920:%s"

# Cameras code and sign their colours differently; players take a film's first shot for all.
SIGNED = "setparams=range=tv:color_primaries=bt709:color_trc=bt709:colorspace=bt709"
MATRICES = {"smpte170m": "bt601", "bt470bg": "bt601", "bt2020nc": "bt2020", "bt2020c": "bt2020"}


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


def probe(path: str, entries: str) -> List[str]:
    """Nothing of what has no picture or cannot be read."""
    wanted = ["-select_streams", "v:0", "-show_entries", entries, "-of", "default=nk=1:nw=1"]
    command = ["ffprobe", "-v", "error", *wanted, *clip(path)]
    return subprocess.run(command, stdout=subprocess.PIPE, check=False).stdout.decode().split()


def seconds_of(path: str) -> float:
    """0 for what has no picture or cannot be read."""
    answer = probe(path, "stream=width:format=duration")
    try:
        return float(answer[-1]) if len(answer) > 1 else 0
    except ValueError:
        return 0


class Music(NamedTuple):
    seconds: float
    beats: List[Beat]


def listen(path: str) -> Music:
    names = [f"[band{index}]" for index in range(len(beats.SPLITS) + 1)]
    splits = " ".join(map(str, beats.SPLITS))
    bands = f"acrossover=split={splits}{''.join(names)};{''.join(names)}amerge=inputs={len(names)}"
    mono = f"[0:a:0]aformat=channel_layouts=mono:sample_rates={beats.RATE}"
    samples = ffmpeg(*song(path), "-filter_complex", f"{mono},{bands}", "-f", "s16le", "-")
    seconds = len(samples) / 2 / len(names) / beats.RATE
    return Music(seconds, beats.find_beats(samples))


def places_for(cuts: int, music: Music) -> List[Beat]:
    """Where a cut may lie: the beats, and what lies between them where shots follow each other
    faster."""
    shortest = 3 / FPS
    places = [beat for beat in music.beats if shortest < beat.time < music.seconds - shortest]
    if len(places) < 2:
        steps = [(at + 1) / (cuts + 1) for at in range(cuts)]
        return [Beat(music.seconds * step, 0) for step in steps]
    while len(places) < cuts:
        between = [Beat((a.time + b.time) / 2, 0) for a, b in zip(places, places[1:])]
        places = sorted([*places, *between])
    return places


LONGEST = 4
"""So many times as many beats as usual may a shot take."""


def cost_of(seconds: float, pace: float, room: float) -> float:
    """Of a shot: most where its picture would stop, less where it is no longer like the others."""
    return (seconds / pace - 1) ** 2 + (5 * max(0.0, seconds - room)) ** 2


def cut_to_beats(music: Music, rooms: List[float]) -> List[float]:
    """Seconds of each shot, about the same for all. They change on beats, most often on those that
    are struck hard, and no later than a clip has pictures for."""
    places = [Beat(0, 0), *places_for(len(rooms) - 1, music), Beat(music.seconds, 0)]
    pace = music.seconds / len(rooms)
    reach = LONGEST * math.ceil(len(places) / len(rooms))
    # The best cuts, and their cost, by the place to which they lead.
    ways: Dict[int, Tuple[float, List[int]]] = {0: (0, [0])}
    for shot, room in enumerate(rooms, 1):
        longer = {}
        for end in range(shot, min(len(places) - len(rooms) + shot, shot * reach + 1)):
            time, blow = places[end]
            starts = [start for start in range(max(0, end - reach), end) if start in ways]
            costs = [ways[at][0] + cost_of(time - places[at].time, pace, room) for at in starts]
            cost = min(costs)
            longer[end] = (cost - blow / 4, [*ways[starts[costs.index(cost)]][1], end])
        ways = longer
    frames = [round(places[cut].time * FPS) for cut in ways[len(places) - 1][1]]
    return [(end - start) / FPS for start, end in zip(frames, frames[1:])]


def colours_of(path: str) -> str:
    """From what the clip says of itself, else from what high definition has."""
    space = (probe(path, "stream=color_space") or [""])[0]
    return f"in_color_matrix={MATRICES.get(space, 'bt709')}:out_color_matrix=bt709:out_range=tv"


def lead_of(shot: Shot) -> float:
    """Camcorders write streams without an index: FFmpeg finds a picture behind the moment."""
    return min(shot.start, 5) if shot.path.lower().endswith((".mts", ".m2ts")) else 0


def render_shot(shot: Shot, shape: str, target: str) -> None:
    frames = round(shot.seconds * FPS)
    lead = lead_of(shot)
    filters = [
        f"trim=start={lead},setpts=PTS-STARTPTS,fps={FPS}",
        shape % colours_of(shot.path),
        f"setsar=1,format=yuv420p,{SIGNED}",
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
