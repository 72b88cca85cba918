"""Makes a highlights film, or in reel mode a reel, of what its environment names."""

import json
import math
import os
import sys
from typing import Dict, List, NamedTuple, Optional, Tuple

sys.dont_write_bytecode = True

import cutting  # noqa: E402
from cutting import Music, Shot, tell  # noqa: E402

CLIPS = (".mp4", ".mov", ".mkv")
HIGHLIGHT_PACE = 2.0
REEL_PACE = 1.6
FASTEST_PACE = 0.5
SHORT_STOP = 0.1
"""Seconds for which nobody sees that a picture stands still."""
REEL_TILE = 10
"""Seconds of a long clip that are picked with their first one."""
REEL_FADE = 0.6
"""Seconds in which the song is taken back, as it goes on behind the reel."""


class Footage(NamedTuple):
    path: str
    seconds: float
    section: int
    shots: int
    """How many of its shots the user wants, against the others."""
    moments: List[float]
    """Seconds that the user starred."""


def setting(name: str, fallback: str = "") -> str:
    return os.environ.get(name) or fallback


def json_setting(name: str, fallback):
    return json.loads(setting(name, "null")) or fallback


def make_music(target: str, length: float = 0) -> None:
    """The song from its start on, or both with a crossfade between them."""
    first, second = setting("SONG_PATH"), setting("SONG2_PATH")
    if not first:
        sys.exit("A film needs a song.")
    trims = []
    for name in ["SONG", "SONG2"] if second else ["SONG"]:
        start = float(setting(f"{name}_TRIM_START", "0"))
        end = float(setting(f"{name}_TRIM_END", "0")) or (start + length if length else 0)
        stop = f":end={end}" if end > start else ""
        stereo = "asetpts=PTS-STARTPTS,aformat=channel_layouts=stereo"
        fade = f",afade=t=out:st={length - REEL_FADE}:d={REEL_FADE}" if length else ""
        trims.append(f"atrim=start={start}{stop},{stereo}{fade}")
    graph = f"[0:a:0]{trims[0]}[music]"
    if second:
        fade = float(setting("CROSSFADE_DURATION", "0"))
        joined = f"acrossfade=d={fade}" if fade > 0 else "concat=n=2:v=0:a=1"
        graph = f"[0:a:0]{trims[0]}[a];[1:a:0]{trims[1]}[b];[a][b]{joined}[music]"
    songs = [part for path in (first, second) if path for part in cutting.song(path)]
    cutting.ffmpeg(*songs, "-filter_complex", graph, "-map", "[music]", target)


def find_footage() -> List[Footage]:
    folder = setting("RAW_CLIPS_PATH", ".")
    names = sorted(name for name in os.listdir(folder) if name.lower().endswith(CLIPS))
    # The folder holds the sections' clips in their order.
    sections = json_setting("SECTIONS_JSON", [])
    given = [(path, index) for index, section in enumerate(sections) for path in section["paths"]]
    counts: Dict[str, int] = json_setting("SHOT_COUNTS_JSON", {})
    moments: Dict[str, List[float]] = json_setting("USER_MOMENTS_JSON", {})
    footage = []
    for index, name in enumerate(names):
        path = os.path.join(folder, name)
        original, section = given[index] if index < len(given) else (path, 0)
        starred = moments.get(original, [])
        shots = len(starred) or counts.get(original, 1)
        footage.append(Footage(path, cutting.seconds_of(path), section, shots, starred))
    return [clip for clip in footage if clip.seconds > 0]


def choose_shots(footage: List[Footage], music: Music) -> List[Shot]:
    """Spreads the film over the day: each clip in its turn, for as many shots as it has a part."""
    count = max(1, round(music.seconds / HIGHLIGHT_PACE))
    lengths = cutting.cut_to_beats(music, [math.inf] * count)
    turns = [(clip, turn) for clip in footage for turn in range(clip.shots)]
    shots = []
    for index, seconds in enumerate(lengths):
        place = index * len(turns) / len(lengths)
        clip, turn = turns[int(place)]
        room = max(0.0, clip.seconds - seconds)
        if clip.moments:
            start = clip.moments[turn] - seconds / 2
        else:
            start = room * (turn + place % 1) / clip.shots
        shots.append(Shot(clip.path, min(max(0.0, start), room), seconds))
    return shots


def describe(shots: List[Shot], footage: List[Footage]) -> List[dict]:
    sections = {clip.path: clip.section for clip in footage}
    return [
        {
            "file": shot.path,
            "start_in_file": round(shot.start, 3),
            "duration": shot.seconds,
            "duration_source": shot.seconds,
            "speed": 1,
            "section_idx": sections.get(shot.path, 0),
            "needs_stabilization": False,
            "start_in_video": 0,
        }
        for shot in shots
    ]


class Pick(NamedTuple):
    path: str
    start: Optional[float]
    """Seconds into the clip; none for the whole of it."""
    room: float
    """Seconds of pictures from there on."""


def find_picks() -> List[Pick]:
    picks = json_setting("REEL_PLAN_JSON", [])
    if not picks:
        sys.exit("No clips were picked.")
    clips = {path: cutting.seconds_of(path) for path in {pick["path"] for pick in picks}}
    for path, seconds in clips.items():
        if not seconds:
            sys.exit(f"This clip cannot be read: {path}")
    places = [(pick["path"], pick["start"]) for pick in picks]
    return [Pick(path, start, clips[path] - (start or 0)) for path, start in places]


def may_repeat() -> bool:
    return setting("REEL_ALLOW_REUSE") == "1"


def reel_length(picks: List[Pick]) -> float:
    """Pictures that would come to a stop make the reel shorter."""
    length = float(setting("REEL_LENGTH", "45"))
    return length if may_repeat() else min(length, sum(pick.room for pick in picks))


def cut_picks(picks: List[Pick], music: Music) -> List[float]:
    """Seconds of each shot; after the last pick the first one comes again."""

    def cut(turns: int) -> Tuple[List[float], float]:
        rooms = [picks[turn % len(picks)].room for turn in range(turns)]
        lengths = cutting.cut_to_beats(music, rooms)
        return lengths, max(length - room for length, room in zip(lengths, rooms))

    turns = max(round(music.seconds / REEL_PACE) if may_repeat() else 0, len(picks))
    lengths, still = cut(turns)
    # Clips that are shorter than usual shots come more often.
    while may_repeat() and still > SHORT_STOP and turns < music.seconds / FASTEST_PACE:
        turns += 1
        lengths, still = cut(turns)
    return lengths


def choose_picks(picks: List[Pick], music: Music) -> List[Shot]:
    """The picked clips in their order; they come again, further on, only where the user agreed."""
    lengths = cut_picks(picks, music)
    shots = []
    for turn, seconds in enumerate(lengths):
        earlier, index = divmod(turn, len(picks))
        path, start, room = picks[index]
        shown = room if start is None else min(room, REEL_TILE)
        rounds = len(range(index, len(lengths), len(picks)))
        # Of a whole clip the middle is shown, of a tile what its picture promised.
        place = (earlier + (0.5 if start is None else 0)) / rounds
        shots.append(Shot(path, (start or 0) + max(0.0, shown - seconds) * place, seconds))
    return shots


def main() -> None:
    cutting.speak_utf8()
    tell(0, cutting.STARTING)
    output = os.path.abspath(setting("OUTPUT_DIR", "."))
    film = os.path.join(output, "lumbrae_highlights.mp4")
    music = os.path.join(output, ".music.wav")
    is_reel = setting("REEL_MODE") == "1"
    try:
        picks = find_picks() if is_reel else []
        make_music(music, reel_length(picks) if is_reel else 0)
        heard = cutting.listen(music)
        if not heard.seconds:
            sys.exit("The song is over where the film would begin.")
        tell(3, cutting.SCANNING)
        footage = [] if is_reel else find_footage()
        if not is_reel and not footage:
            sys.exit("No clips were found.")
        tell(8, cutting.SELECTING)
        shots = choose_picks(picks, heard) if is_reel else choose_shots(footage, heard)
        shape = cutting.UPRIGHT if is_reel else cutting.WIDE
        cutting.render_film(shots, shape, music, film, tell)
        with open(os.path.join(output, "selected_clips.json"), "w", encoding="utf-8") as clips:
            json.dump(describe(shots, footage), clips, ensure_ascii=False)
    finally:
        if os.path.exists(music):
            os.remove(music)


if __name__ == "__main__":
    main()
