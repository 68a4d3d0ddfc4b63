"""WAV files, read and written as mono samples from -1 to 1."""

import os
import struct
import sys
from array import array

RATE = 24_000

PCM, FLOAT, EXTENSIBLE = 1, 3, 0xFFFE


def _values(data, form, bits):
    """The numbers of a file's sound, channels mixed up as they stand."""
    if form == FLOAT and bits == 32:
        values = array('f')
        values.frombytes(data)
        if sys.byteorder == 'big':
            values.byteswap()
        return [value if -1e9 < value < 1e9 else 0.0 for value in values], 1.0
    if form != PCM or bits not in (8, 16, 24, 32):
        return None, 1.0
    if bits == 8:
        return [value - 128 for value in data], 2.0**7
    if bits == 24:
        # A fourth byte below the three makes them numbers that Python reads at once.
        wide = bytearray(len(data) // 3 * 4)
        for n in range(3):
            wide[n + 1 :: 4] = data[n::3]
        data, bits = bytes(wide), 32
    values = array('h' if bits == 16 else 'i')
    values.frombytes(data)
    if sys.byteorder == 'big':
        values.byteswap()
    return values, 2.0 ** (bits - 1)


def read(path):
    """A file's samples, each the mean of its channels, and their rate."""
    with open(path, 'rb') as file:
        bytes_ = file.read()
    if bytes_[:4] != b'RIFF' or bytes_[8:12] != b'WAVE':
        raise ValueError(f'Not a WAV file: {path}')
    form = data = None
    at = 12
    while at + 8 <= len(bytes_):
        name, length = struct.unpack_from('<4sI', bytes_, at)
        if name == b'fmt ':
            form = bytes_[at + 8 : at + 8 + length]
        elif name == b'data':
            data = bytes_[at + 8 : at + 8 + length]
        at += 8 + length + length % 2
    if data is None or form is None or len(form) < 16:
        raise ValueError(f'Broken WAV file: {path}')
    kind, channels, rate, _, _, bits = struct.unpack_from('<HHIIHH', form)
    if kind == EXTENSIBLE and len(form) >= 26:
        (kind,) = struct.unpack_from('<H', form, 24)
    frame = channels * bits // 8
    values, full = _values(data[: len(data) // frame * frame], kind, bits) if frame and rate else (None, 1.0)
    if values is None:
        raise ValueError(f'Broken WAV file: {path}')
    if channels == 1:
        return array('f', (value / full for value in values)), rate
    scale = full * channels
    return array('f', (sum(values[n : n + channels]) / scale for n in range(0, len(values), channels))), rate


def write(path, samples, rate=RATE):
    """
    Writes samples as 16-bit numbers, or such numbers as they are. The file has another name until it is whole: a server
    whose suite is gone must never leave half a take, or write over a new one.
    """
    sound = samples
    if not isinstance(samples, array) or samples.typecode != 'h':
        sound = array('h', (round(max(-1.0, min(1.0, sample)) * 32767) for sample in samples))
    if sys.byteorder == 'big':
        sound.byteswap()
    size = len(sound) * 2
    form = struct.pack('<8sIHHIIHH', b'WAVEfmt ', 16, PCM, 1, rate, rate * 2, 2, 16)
    header = struct.pack('<4sI', b'RIFF', 36 + size) + form + struct.pack('<4sI', b'data', size)
    os.makedirs(os.path.dirname(os.path.abspath(path)), exist_ok=True)
    part = f'{path}.speaking-{os.getpid()}'
    try:
        with open(part, 'wb') as file:
            file.write(header)
            file.write(sound.tobytes())
            file.flush()
            os.fsync(file.fileno())
        os.replace(part, path)
    except BaseException:
        if os.path.exists(part):
            os.remove(part)
        raise


def resampled(samples, rate, to=RATE):
    """Samples at another rate, by straight lines between them."""
    if rate == to or not len(samples):
        return samples
    last = len(samples) - 1
    out = array('f', bytes(4 * round(len(samples) * to / rate)))
    for n in range(len(out)):
        place = n * rate / to
        before = min(last, int(place))
        part = place - before
        out[n] = samples[before] * (1 - part) + samples[min(last, before + 1)] * part
    return out
