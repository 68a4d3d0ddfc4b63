"""
Some voices slide every phrase downhill to a full stop and jump back up, more than a narrator does. Here phrases that
fall too far are tilted back: their start comes down and their end up, while length and words stay as they are.
"""

import os
import shutil
from array import array

from .failure import stopped
from .sound import speech
from .wav import read, write

try:
    import numpy as np
except ImportError:
    # Only shaping needs it: the rest of the server runs without.
    np = None

HOP = 0.01
FRAME = 0.05
LOWEST_HZ, HIGHEST_HZ = 60, 420

# How far a narrator lets a phrase fall, in semitones.
INNER_FALL, LAST_FALL, PARAGRAPH_FALL = 2.0, 3.5, 4.2
# How far the next phrase may begin above the end of the one before.
RESET = 4.0
MOST_SHIFT = 2.5
# Nobody hears a smaller change.
LEAST_SHIFT = 0.15

PAUSE = 0.12
SHORTEST_PHRASE = 0.4


def contour(samples, rate):
    """The pitch every 10 ms, in semitones above 1 Hz; not a number where the voice has none."""
    step = max(1, round(rate / 6_000))
    low = samples[: len(samples) // step * step].reshape(-1, step).mean(axis=1)
    rate = rate / step
    size, hop = int(FRAME * rate), HOP * rate
    count = max(0, int((len(low) - size) / hop) + 1)
    if not count:
        return np.full(1, np.nan)
    places = (np.arange(count) * hop).astype(int)
    window = np.hanning(size)
    frames = low[places[:, None] + np.arange(size)] * window
    room = 1 << (2 * size - 1).bit_length()

    def alike(part):
        return np.fft.irfft(np.abs(np.fft.rfft(part, room)) ** 2)

    least, most = int(rate / HIGHEST_HZ), int(rate / LOWEST_HZ) + 1
    own = alike(frames)
    energy = own[:, :1]
    # The window makes longer distances look less alike than they are.
    fit = own[:, : most + 2] / (energy + 1e-9) / (alike(window)[: most + 2] / alike(window)[0])
    inner = fit[:, least : most + 1]
    peaks = (inner >= fit[:, least - 1 : most]) & (inner > fit[:, least + 1 : most + 2])
    heights = np.where(peaks, inner, 0)
    best = heights.max(axis=1)
    # Twice the length fits as well: the shortest good one is the pitch.
    lag = least + (heights > 0.92 * best[:, None]).argmax(axis=1)
    rows = np.arange(count)
    before, here, after = fit[rows, lag - 1], fit[rows, lag], fit[rows, lag + 1]
    bend = before - 2 * here + after
    exact = lag + np.where(bend < 0, 0.5 * (before - after) / np.where(bend < 0, bend, 1), 0)
    found = 12 * np.log2(rate / exact)
    found[(best < 0.55) | (energy[:, 0] < size * 1e-5)] = np.nan
    # A single frame heard an octave off.
    around = np.stack([np.roll(found, n) for n in (-2, -1, 0, 1, 2)])
    usual = np.ma.median(np.ma.masked_invalid(around), axis=0).filled(np.nan)
    found[np.abs(found - usual) > 5] = np.nan
    return found


def _marked(text, words, scale):
    """When the words before a mark end. Nothing when the words heard are not the text's."""
    said = text.split()
    if not words or abs(len(said) - len(words)) > len(said) / 10:
        return []
    ends = [n for n, word in enumerate(said[:-1]) if word.rstrip('”’"\')')[-1:] in tuple(',;:—–.!?…')]
    return [words[min(n, len(words) - 1)]['t1'] * scale for n in ends]


def phrases(samples, rate, item):
    """The phrases of a take, in seconds: they end at pauses and at the text's marks."""
    found = speech(samples, rate)
    if not found:
        return []
    begin, end, pauses = found
    places = [(since + to) / 2 for since, to in pauses if to - since >= PAUSE]
    scale = len(samples) / rate / item['srcSecs'] if item.get('srcSecs') else 1
    for place in _marked(item.get('text') or '', item.get('words') or [], scale):
        if all(abs(place - other) > SHORTEST_PHRASE for other in [begin, end, *places]):
            places.append(place)
    edges = [begin, *sorted(places), end]
    return list(zip(edges, edges[1:]))


def shifts(heard, parts, item, before):
    """How far each moment of a take is to be moved, in semitones; `before` is where the line before ended, or None."""
    times = np.arange(len(heard)) * HOP + FRAME / 2
    curve = np.zeros(len(heard))
    text = (item.get('text') or '').rstrip('”’"\') ')
    ends_paragraph = item.get('paraPos', 0) == item.get('paraLen', 1) - 1
    for n, (begin, end) in enumerate(parts):
        inside = (times >= begin) & (times < end)
        voiced = inside & ~np.isnan(heard)
        is_last = n == len(parts) - 1
        # A question rises, or falls as it means to.
        if end - begin < SHORTEST_PHRASE or voiced.sum() < 15 or (is_last and text.endswith('?')):
            before = None
            continue
        slope, start = np.polyfit(times[voiced] - begin, heard[voiced], 1)
        length = end - begin
        allowed = (PARAGRAPH_FALL if ends_paragraph else LAST_FALL) if is_last else INNER_FALL
        tilt = max(0.0, -slope * length - allowed) / length
        place = times[inside] - begin
        move = tilt * (place - length / 2)
        if before is not None:
            jump = start - tilt * length / 2 - before - RESET
            move -= min(1.5, max(0.0, jump / 2)) * (1 - place / length)
        move = np.clip(move, -MOST_SHIFT, MOST_SHIFT)
        curve[inside] = move
        before = start + slope * length + move[-1]
    # Bends in place of steps.
    return np.convolve(np.pad(curve, 3, mode='edge'), np.ones(7) / 7, mode='valid'), before


def _marks(samples, rate, heard):
    """A mark in each wave of the voice, and every 5 ms where there is none, with the length of its wave."""
    places, lengths, at, was_voiced = [], [], 0, False
    still = int(rate * 0.005)
    while at < len(samples):
        height = heard[min(len(heard) - 1, max(0, int((at / rate - FRAME / 2) / HOP + 0.5)))]
        voiced = not np.isnan(height)
        length = int(rate / 2 ** (height / 12)) if voiced else still
        if voiced and was_voiced:
            # Where the wave is most like the one before.
            last, room = places[-1], max(1, length // 6)
            half = length // 2
            if last - half >= 0 and at - room - half >= 0 and at + room + half <= len(samples):
                wave = samples[last - half : last + half]
                at += int(np.correlate(samples[at - room - half : at + room + half], wave, 'valid').argmax()) - room
        places.append(at)
        lengths.append(length)
        was_voiced = voiced
        at += length
    return places, lengths


def moved(samples, rate, heard, curve):
    """The same sound at the same pace with its pitch moved, wave by wave."""
    places, lengths = _marks(samples, rate, heard)
    longest = max(lengths)
    padded = np.pad(samples, longest)
    out, weight = np.zeros(len(padded)), np.zeros(len(padded))
    windows = {}
    at, near = float(places[0]), 0
    while at < len(samples):
        while near + 1 < len(places) and abs(places[near + 1] - at) <= abs(places[near] - at):
            near += 1
        place, length = places[near], lengths[near]
        window = windows.setdefault(length, np.hanning(2 * length + 1)[:-1])
        to = round(at) + longest - length
        since = place + longest - length
        out[to : to + 2 * length] += padded[since : since + 2 * length] * window
        weight[to : to + 2 * length] += window
        shift = curve[min(len(curve) - 1, max(0, int((at / rate - FRAME / 2) / HOP)))]
        if abs(shift) < 0.03 and near + 1 < len(places):
            at = max(at + 1, float(places[near + 1]))
        else:
            at += length / 2 ** (shift / 12)
    return (out / np.maximum(weight, 0.2))[longest : longest + len(samples)]


def _end_of(heard):
    """Where a take's voice ends, in semitones; None when it has none."""
    voiced = heard[~np.isnan(heard)][-20:]
    return float(np.median(voiced)) if len(voiced) else None


def shape_one(item, ends):
    samples, rate = read(item['wav'])
    sound = np.frombuffer(samples, dtype=np.float32).astype(float)
    heard = contour(sound, rate)
    prev = item.get('prev') or {}
    before = None
    for path in (prev.get('out'), prev.get('wav')):
        if before is None and path and os.path.exists(path):
            if path not in ends:
                other, its_rate = read(path)
                ends[path] = _end_of(contour(np.frombuffer(other, dtype=np.float32).astype(float), its_rate))
            before = ends[path]
    curve, _ = shifts(heard, phrases(samples, rate, item), item, before)
    if np.abs(curve).max() < LEAST_SHIFT:
        part = f'{item["out"]}.shaping-{os.getpid()}'
        os.makedirs(os.path.dirname(os.path.abspath(part)), exist_ok=True)
        shutil.copyfile(item['wav'], part)
        os.replace(part, item['out'])
        ends[item['out']] = _end_of(heard)
        return
    shaped = moved(sound, rate, heard, curve)
    whole = array('h')
    whole.frombytes(np.round(np.clip(shaped, -1, 1) * 32767).astype(np.int16).tobytes())
    write(item['out'], whole, rate)
    ends[item['out']] = _end_of(heard + curve)


def shape(items, is_stopped):
    """Makes the reshaped copies. One that fails does not keep the others back."""
    if np is None:
        raise ImportError('numpy is not installed')
    failed, ends = [], {}
    for item in items:
        if is_stopped():
            raise stopped()
        try:
            shape_one(item, ends)
        except Exception as error:
            failed.append({'id': item.get('id'), 'error': str(error)})
    return {'failed': failed}
