"""Speaks lines in batches, as many at once as fit the graphics card."""

import sys

from . import card
from .failure import Failure, stopped
from .passage import cut
from .sound import trimmed
from .wav import RATE, resampled, write


def _alone(item):
    """The sentences of a passage that are kept, each as a line of its own."""
    shared = {key: value for key, value in item.items() if key not in ('parts', 'text', 'id', 'out')}
    return [{**shared, **part} for part in item['parts'] if part.get('out')]


def _next_batch(todo, size, alike):
    """The next lines that can be spoken at once."""
    kind = alike(todo[0])
    batch = [item for item in todo if alike(item) == kind][:size]
    for item in batch:
        todo.remove(item)
    return batch


def speak(items, voices, batch, tell, is_stopped, make_room=lambda: False):
    """
    Speaks each item into its file. `voices` speaks a list of items and gives the samples and rate of each; it keeps how
    many fit at once, and the GB that were free when that was found. `make_room` frees other models' memory and says
    whether there were any.
    """
    done = 0

    def keep(part, samples, rate, flow=False):
        nonlocal done
        sound = resampled(trimmed(samples, rate), rate)
        if len(sound):
            write(part['out'], sound)
        if part.get('id') is not None:
            done += 1
        told = {'piece': part.get('id'), 'secs': round(len(sound) / RATE, 3), 'done': done}
        tell('piece', **told, **({'flow': True} if flow else {}))

    if voices.fits < batch:
        card.tidy()
        free = card.free()
        if free > voices.free + 1:
            # Something else left the card since.
            voices.fits = batch
        else:
            tell('tight', fit=voices.fits, gpu=card.memory())
    # Lines of one length waste the least in a batch, and the longest show at once whether it fits.
    todo = sorted(items, key=lambda item: -len(item['text'])) if batch > 1 else list(items)
    while todo:
        if is_stopped():
            raise stopped()
        lines = _next_batch(todo, min(batch, voices.fits), voices.alike)
        try:
            sounds = voices.speak(lines)
        except Exception as error:
            if not card.is_full(error):
                raise
            sounds = None
        # Outside the handler: the failure holds on to the memory of the batch.
        if sounds is None:
            card.tidy()
            todo[:0] = lines
            if len(lines) > 1:
                print(f'Batch of {len(lines)} did not fit', file=sys.stderr, flush=True)
                voices.fits, voices.free = len(lines) // 2, card.free()
                tell('tight', fit=voices.fits, gpu=card.memory())
            elif not make_room():
                raise Failure('The graphics card ran out of memory.', memory=True)
            continue
        for item, (samples, rate) in zip(lines, sounds):
            parts = item.get('parts')
            if not parts:
                keep(item, samples, rate)
                continue
            pieces = cut(samples, rate, [part['text'] for part in parts])
            if pieces is None:
                # Nothing tells the sentences apart: cut on a guess, they would end in the middle of a word.
                todo[:0] = _alone(item)
                continue
            for part, piece in zip(parts, pieces):
                if part.get('out'):
                    keep(part, piece, rate, flow=True)
    return {}
