"""What can be told of a sound by itself: where it is quiet, how loud and how high it is."""

from math import log10, sqrt
from operator import mul

HOP_SECS = 0.01
# Quiet kept around the speech of a take, in seconds.
MARGIN = 0.08

LOWEST_HZ, HIGHEST_HZ = 60, 420


def levels(samples, rate):
    """Levels in dB of windows of 10 ms that follow one another."""
    hop = max(1, round(rate * HOP_SECS))
    found = []
    for at in range(0, len(samples), hop):
        window = samples[at : at + hop]
        found.append(10 * log10(sum(map(mul, window, window)) / len(window) + 1e-12))
    return found


def _floor(db):
    """Above it is speech: measured from the take's own loud parts, so that a soft voice is heard too."""
    loud = sorted(db)[int(len(db) * 0.95)]
    return max(-60.0, min(-35.0, loud - 28))


def speech(samples, rate):
    """Where the speech begins and ends and the pauses inside it, in seconds; None when all is quiet."""
    db = levels(samples, rate)
    floor = _floor(db) if db else 0
    loud = [n for n, level in enumerate(db) if level >= floor]
    if not loud:
        return None
    pauses = [((a + 1) * HOP_SECS, b * HOP_SECS) for a, b in zip(loud, loud[1:]) if b - a > 1]
    return loud[0] * HOP_SECS, min(len(samples) / rate, (loud[-1] + 1) * HOP_SECS), pauses


def trimmed(samples, rate):
    """The speech with a little quiet around it; empty when there is none."""
    found = speech(samples, rate)
    if not found:
        return samples[:0]
    begin, end, _ = found
    return samples[max(0, round((begin - MARGIN) * rate)) : round((end + MARGIN) * rate)]


def _pitch_at(samples, rate, at, size):
    """The pitch of one stretch in Hz; 0 when it has none."""
    still = samples[at : at + size]
    energy = sum(map(mul, still, still))
    if energy < size * 1e-5:
        return 0.0
    least, most = int(rate / HIGHEST_HZ), int(rate / LOWEST_HZ) + 1
    alike = []
    for lag in range(least - 1, most + 2):
        moved = samples[at + lag : at + lag + size]
        alike.append(sum(map(mul, still, moved)) / sqrt(energy * sum(map(mul, moved, moved)) + 1e-12))
    peaks = [n for n in range(1, len(alike) - 1) if alike[n - 1] < alike[n] >= alike[n + 1]]
    best = max((alike[n] for n in peaks), default=0)
    if best < 0.6:
        return 0.0
    # Twice the length fits as well: the shortest good one is the pitch.
    n = next(n for n in peaks if alike[n] > best * 0.92)
    before, here, after = alike[n - 1 : n + 2]
    bend = before - 2 * here + after
    return rate / (least - 1 + n + (0.5 * (before - after) / bend if bend else 0))


def pitch(samples, rate):
    """The usual pitch of a voice in Hz; 0 when none is found."""
    step = max(1, round(rate / 6_000))
    low = [sum(samples[n : n + step]) / step for n in range(0, len(samples) - step + 1, step)]
    rate /= step
    size = int(rate * 0.03)
    last = len(low) - size - int(rate / LOWEST_HZ) - 3
    found = sorted(filter(None, (_pitch_at(low, rate, at, size) for at in range(0, last, int(rate / 10)))))
    return found[len(found) // 2] if found else 0.0


def measured(samples, rate):
    """The measures of a take; times in seconds."""
    secs = len(samples) / rate
    begin, end, pauses = speech(samples, rate) or (secs, secs, [])
    return {
        'secs': round(secs, 3),
        'lead': round(begin, 3),
        'trail': round(secs - end, 3),
        'longest_pause': round(max((to - since for since, to in pauses), default=0), 3),
        'peak': round(max(map(abs, samples), default=0), 4),
        'pitch': round(pitch(samples, rate), 1),
    }
