"""
Tones in place of a voice: each word hums for as long as its letters, with pauses at the marks. Run as a script it is
the voice server with such voices for its Qwen ones. A line's voice tells what befalls it: `fits` lines at once, `secs`
of work, `fails` with these words.
"""

import os
import sys
import time
from array import array
from math import pi, sin

sys.dont_write_bytecode = True
sys.path.insert(0, os.path.dirname(os.path.dirname(os.path.abspath(__file__))))

RATE = 24_000
LETTER_SECS = 0.06


def tone(secs, hz=120.0, to_hz=None, rate=RATE):
    """A hum with overtones, whose pitch may glide evenly to another."""
    out, turn = array('f'), 0.0
    count = round(secs * rate)
    for n in range(count):
        turn += 2 * pi * hz * ((to_hz or hz) / hz) ** (n / count) / rate
        out.append(0.25 * sin(turn) + 0.12 * sin(2 * turn) + 0.06 * sin(3 * turn))
    return out


def quiet(secs, rate=RATE):
    return array('f', bytes(4 * round(secs * rate)))


def spoken(text):
    out = quiet(0.3)
    for word in text.split():
        out += tone(LETTER_SECS * len(word), 120)
        out += quiet(0.45 if word[-1] in '.?!' else 0.16 if word[-1] == ',' else 0.03)
    return out


if __name__ == '__main__':
    import server
    from narrator.engines import Voices

    class Tones(Voices):
        def __init__(self, _models, _order):
            self.fits = 8

        def speak(self, items):
            voice = items[0]['voice']
            time.sleep(voice.get('secs', 0))
            if voice.get('fails'):
                raise RuntimeError(voice['fails'])
            if len(items) > voice.get('fits', 8):
                raise RuntimeError('CUDA out of memory. Tried to allocate 20.00 MiB')
            return [(spoken(item['text']), RATE) for item in items]

    server.ENGINES['qwen'] = Tones
    server.main()
