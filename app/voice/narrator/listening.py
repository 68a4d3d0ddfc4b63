"""Listens to takes: which words are heard, how they measure, and whether it is the same voice."""

import os
import sys
from array import array
from math import gcd

from . import card
from .failure import stopped
from .sound import measured, speech
from .wav import read

TURBO = 'openai/whisper-large-v3-turbo'
# The lighter ones are better at English when they know nothing else.
REPOS = {'turbo': TURBO, 'small': 'openai/whisper-small', 'base': 'openai/whisper-base'}
RATE = 16_000
# The recogniser hears half a minute at a time.
LONGEST = 28.0
# No name is said in less.
NO_TIME = 0.1


def repos_for(name, lang):
    """The models that hear a language, the best one first. One that knows only English hears English in all others."""
    every = REPOS.get(name, TURBO)
    if every == TURBO:
        return [TURBO]
    return [f'{every}.en', every] if lang == 'en' else [every, TURBO]


def stretches(samples, rate, longest=LONGEST):
    """A long take in pieces that end in pauses, as places in it; one that is short enough stays whole."""
    end = len(samples)
    pauses = [round((since + to) / 2 * rate) for since, to in (speech(samples, rate) or (0, 0, []))[2]]
    found, at = [], 0
    while end - at > longest * rate:
        latest = at + round(longest * rate)
        place = max((pause for pause in pauses if at < pause <= latest), default=latest)
        found.append((at, place))
        at = place
    return [*found, (at, end)]


def without_hint(words, hint):
    """
    Some versions of the recogniser give back the names it was told to expect, letter for letter, before what it heard.
    A sentence may well begin with such a name, or be nothing else.
    """
    told = hint.split()
    first, rest = words[: len(told)], words[len(told) :]
    if not told or not rest or [word['w'] for word in first] != told:
        return words
    return rest if len(told) > 1 or first[0]['t1'] < NO_TIME else words


def for_models(samples, rate):
    """Samples at the rate that the models were taught with."""
    import numpy

    sound = numpy.frombuffer(samples, dtype=numpy.float32)
    if rate == RATE or not len(sound):
        return sound
    from scipy.signal import resample_poly

    shared = gcd(RATE, rate)
    return resample_poly(sound, RATE // shared, rate // shared).astype(numpy.float32)


def take_of(path):
    """A take's samples, their rate, and the same for the models. One that can't be read is heard as nothing."""
    try:
        samples, rate = read(path)
    except (OSError, ValueError):
        samples, rate = array('f'), RATE
    return samples, rate, for_models(samples, rate)


class Recogniser:
    def __init__(self, models, repos):
        repo = next(filter(models.find, repos), repos[0])
        self.path = models.get(repo, 'The listening check’s model')
        self.takes_language = not repo.endswith('.en')
        self.place = card.device()
        self.pipe = None

    def _answers(self, sounds, lang, hint):
        if self.pipe is None:
            from transformers import pipeline

            self.pipe = pipeline(
                'automatic-speech-recognition', model=self.path, device=self.place, dtype=card.number_type(self.place)
            )
        # Word times keep all that the model attended to, for each beam of each sound: gigabytes apiece.
        options = {'num_beams': 1}
        if self.takes_language:
            # Of a book in a language that nobody could tell (und) it is heard.
            options.update(language=None if lang == 'un' else lang, task='transcribe')
        if hint:
            options['prompt_ids'] = self.pipe.tokenizer.get_prompt_ids(hint, return_tensors='pt').to(self.place)
        asked = [{'raw': sound, 'sampling_rate': RATE} for sound in sounds]
        return self.pipe(asked, batch_size=1, return_timestamps='word', generate_kwargs=options)

    def hear(self, sounds, lang, hint):
        """The words of each sound, each with the time it ends."""
        found = None
        try:
            found = self._answers(sounds, lang, hint)
        except Exception as error:
            if self.place == 'cpu' or not card.is_full(error):
                raise
        # Outside the handler: the failure holds on to the card's memory.
        if found is None:
            print('Checking on the processor: the graphics card is full', file=sys.stderr, flush=True)
            self.pipe, self.place = None, 'cpu'
            card.tidy()
            found = self._answers(sounds, lang, hint)
        return [self._words(answer, len(sound) / RATE, hint) for answer, sound in zip(found, sounds)]

    def _words(self, answer, secs, hint):
        words = []
        for chunk in answer.get('chunks', []):
            # The last word of a sound may come without its end.
            end = chunk['timestamp'][1]
            words.append({'w': chunk['text'].strip(), 't1': secs if end is None else float(end)})
        return without_hint([word for word in words if word['w']], hint)


class Likeness:
    """How much two recordings sound like one speaker, from 0 to 1."""

    def __init__(self):
        from resemblyzer import VoiceEncoder

        self.encoder = VoiceEncoder('cpu', verbose=False)

    def mark(self, sound):
        """What is special about a voice; None when there is too little of it."""
        from resemblyzer import preprocess_wav

        wav = preprocess_wav(sound)
        return self.encoder.embed_utterance(wav) if len(wav) > RATE / 4 else None


def language_of(order):
    return str(order.get('lang') or 'en')[:2].lower()


class Listener:
    def __init__(self, models, name, lang='en'):
        self.repos = repos_for(name, lang)
        self.recogniser = Recogniser(models, self.repos)
        self.likeness = Likeness()
        self.samples = {}

    def _sample(self, path):
        """A voice's reference recording: its mark and its pitch, measured once."""
        key = (path, os.stat(path).st_mtime_ns)
        if key not in self.samples:
            samples, rate = read(path)
            self.samples[key] = self.likeness.mark(for_models(samples, rate)), measured(samples, rate)['pitch']
        return self.samples[key]

    def _against(self, sound, path):
        """How a take compares with its voice's sample, where there is one that can be read."""
        try:
            mark, pitch = self._sample(path) if path else (None, 0)
        except (OSError, ValueError):
            mark, pitch = None, 0
        own = None if mark is None or not len(sound) else self.likeness.mark(sound)
        alike = None if own is None else round(max(0.0, min(1.0, float(mark @ own))), 3)
        return {'voice': alike, 'ref_pitch': pitch}

    def _hear(self, samples, rate, sound, lang, hint):
        """The words of a take, each with the time it ends."""
        # In silence the recogniser hears words that nobody said.
        if not speech(samples, rate):
            return []
        places = [(begin / rate, end / rate) for begin, end in stretches(samples, rate)]
        sounds = [sound[round(begin * RATE) : round(end * RATE)] for begin, end in places]
        return [
            {'w': word['w'], 't1': round(begin + word['t1'], 3)}
            for (begin, _), words in zip(places, self.recogniser.hear(sounds, lang, hint))
            for word in words
        ]

    def check(self, order, tell, is_stopped):
        results = []
        lang, hint = language_of(order), order.get('hint') or ''
        for item in order['items']:
            if is_stopped():
                raise stopped()
            samples, rate, sound = take_of(item['wav'])
            words = self._hear(samples, rate, sound, lang, hint)
            said = {'heard': ' '.join(word['w'] for word in words), 'words': words}
            against = self._against(sound, item.get('voice_wav'))
            results.append({'piece': item['id'], **said, **measured(samples, rate), **against})
            tell('checked', done=len(results))
        return {'results': results}
