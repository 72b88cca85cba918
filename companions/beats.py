"""Finds the beats of a piece of music."""

import math
import sys
from array import array
from itertools import accumulate
from operator import mul
from statistics import mean, median
from typing import List, NamedTuple

RATE = 16_000
SPLITS = [160, 640, 2560]
"""Hertz between the bands that are heard by themselves, from the bass up."""
FRAMES = 100
"""So many times a second they are heard."""

SLOWEST, LIKELIEST, FASTEST = 55, 120, 210
"""Beats a minute; where several speeds fit, listeners tap the one nearest to the middle."""
STEADY = 8
"""Beats for which players keep their pace."""


class Beat(NamedTuple):
    time: float
    """Seconds into the music."""
    blow: float
    """How hard it is struck, from 0 to 1."""


class Sound(NamedTuple):
    """What is heard at each frame."""

    accents: List[float]
    """What stands out, whatever the loudness of the passage."""
    blows: List[float]
    """By how much the music grows louder."""


def stand_out(rises: List[float]) -> List[float]:
    sums, reach = [0.0, *accumulate(rises)], FRAMES // 2
    accents = []
    for at, rise in enumerate(rises):
        start, end = max(0, at - reach), min(len(rises), at + reach + 1)
        accents.append(max(0.0, rise - (sums[end] - sums[start]) / (end - start)))
    power = math.sqrt(sum(map(mul, accents, accents)) / max(1, len(accents)))
    return [accent / power for accent in accents] if power else []


def hear(samples: bytes) -> Sound:
    """Takes 16-bit samples of the bands."""
    sound = array("h")
    sound.frombytes(samples)
    if sys.byteorder == "big":
        sound.byteswap()
    bands, size = len(SPLITS) + 1, RATE // FRAMES
    count = len(sound) // (size * bands)
    rises, blows = [0.0] * count, [0.0] * count
    for band in range(bands):
        own = sound[band::bands]
        steps = [sum(map(abs, own[at * size : (at + 1) * size])) / size for at in range(count)]
        # A deep note swings more slowly than the frames follow each other.
        levels = [sum(steps[max(0, at - 2) : at + 1]) for at in range(count)]
        heard = [math.log1p(level / 30) for level in levels]
        for at in range(1, count):
            rises[at] += max(0.0, heard[at] - heard[at - 1])
            blows[at] += max(0.0, levels[at] - levels[at - 1])
    return Sound(stand_out(rises), blows)


def find_period(accents: List[float]) -> float:
    """Frames from one beat to the next, by how well the music fits itself when moved by as much."""
    shortest, longest = 60 * FRAMES // FASTEST, 60 * FRAMES // SLOWEST
    likeness = [sum(map(mul, accents, accents[lag:])) for lag in range(4 * longest + 2)]

    def fit(lag: float) -> float:
        octaves = math.log2(60 * FRAMES / lag / LIKELIEST)
        near = [max(likeness[int(at)], likeness[math.ceil(at)]) for at in (lag, 2 * lag, 4 * lag)]
        return (2 * near[0] + near[1] + near[2]) * math.exp(-0.5 * octaves**2)

    # A period is seldom a whole number of frames: its multiples tell the rest.
    return max((lag / 4 for lag in range(4 * shortest, 4 * longest + 1)), key=fit)


def follow(accents: List[float], period: float) -> List[int]:
    """The chain of beats that meets the most accents while it keeps near the period."""
    nearest, farthest = round(period / 2), round(period * 2)
    penalties = [-100 * math.log(gap / period) ** 2 for gap in range(nearest, farthest + 1)]
    scores: List[float] = []
    before: List[int] = []
    for at, accent in enumerate(accents):
        known = scores[max(0, at - farthest) : max(0, at - nearest + 1)]
        chains = list(map(float.__add__, reversed(known), penalties))
        best = max(chains, default=0.0)
        before.append(at - nearest - chains.index(best) if best > 0 else -1)
        scores.append(accent + max(0.0, best))
    last_ones = range(max(0, len(scores) - round(period)), len(scores))
    beats, at = [], max(last_ones, key=scores.__getitem__)
    while at >= 0:
        beats.append(at)
        at = before[at]
    return beats[::-1]


def blow_at(sound: Sound, frame: float) -> float:
    return max(sound.blows[max(0, round(frame) - 2) : round(frame) + 3], default=0.0)


def settle_octave(sound: Sound, period: float) -> List[int]:
    """Half and double time fit music as well as its own: the blows tell which of them is meant."""
    beats = follow(sound.accents, period)
    blows = [blow_at(sound, beat) for beat in beats]
    between = [blow_at(sound, (one + other) / 2) for one, other in zip(beats, beats[1:])]
    if len(beats) < 4:
        return []
    if period / 2 >= 60 * FRAMES / FASTEST and mean(between) > 0.55 * mean(blows):
        return follow(sound.accents, period / 2)
    weak, strong = sorted((0, 1), key=lambda phase: mean(blows[phase::2]))
    if mean(blows[weak::2]) < 0.25 * mean(blows[strong::2]):
        return beats[strong::2]
    return beats


def steady(beats: List[int]) -> List[float]:
    """Takes out the error of single beats, which are heard to a frame."""
    result = []
    for index in range(len(beats)):
        first = max(0, min(index - STEADY, len(beats) - 1 - 2 * STEADY))
        near = beats[first : first + 2 * STEADY + 1]
        span = min(STEADY, len(near) - 1)
        pace = median((end - start) / span for start, end in zip(near, near[span:]))
        result.append(median(at + (index - first - place) * pace for place, at in enumerate(near)))
    return result


def find_beats(samples: bytes) -> List[Beat]:
    """None in silence, and in what is too short to have a pace."""
    sound = hear(samples)
    if len(sound.accents) < 4 * FRAMES:
        return []
    beats = steady(settle_octave(sound, find_period(sound.accents)))
    if len(beats) < 4:
        return []
    # Quiet beginnings and endings keep the pulse of what they lead to or come from.
    gap = median(end - start for start, end in zip(beats, beats[1:]))
    while beats[0] > gap * 0.9:
        beats.insert(0, beats[0] - gap)
    while beats[-1] + gap < len(sound.accents):
        beats.append(beats[-1] + gap)
    blows = [blow_at(sound, beat) for beat in beats]
    return [Beat(beat / FRAMES, blow / (max(blows) or 1)) for beat, blow in zip(beats, blows)]
