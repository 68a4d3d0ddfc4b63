"""Cuts a passage that was spoken in one go back into its sentences."""

from math import log

from .sound import speech

SHORTEST_PAUSE = 0.1
# A pause this long counts in full as the end of a sentence, in seconds.
FULL_STOP = 0.5
# Evens out how quickly very short sentences are said, in seconds.
SLACK = 0.35
# A sentence may take so many times longer or shorter than its letters tell.
STRETCH = 2.2


def _length(text):
    """How long a text takes to say, next to others."""
    letters = sum(character.isalnum() for character in text)
    return letters + 3 * sum(character in ',;:—–…' for character in text) + 1


def cuts(samples, rate, texts):
    """
    The places between the texts, in samples; None when the pauses don't tell. Of all ways to choose a pause for each
    place, the one that fits the texts' lengths best and takes the longest pauses.
    """
    found = speech(samples, rate)
    if not found:
        return None
    begin, end, pauses = found
    places = [((since + to) / 2, to - since) for since, to in pauses if to - since >= SHORTEST_PAUSE]
    lengths = [_length(text) for text in texts]
    expected = [(end - begin) * length / sum(lengths) for length in lengths]

    def misfit(secs, n):
        stretch = abs(log((secs + SLACK) / (expected[n] + SLACK)))
        return stretch**2 if stretch < log(STRETCH) else None

    # The best way so far to have said the first texts by each place: its cost and its cuts.
    ways = {begin: (0.0, [])}
    for n in range(len(texts) - 1):
        reached = {}
        for place, pause in places:
            for before, (cost, chosen) in ways.items():
                fit = misfit(place - before, n) if place > before else None
                if fit is None:
                    continue
                total = cost + fit - 0.8 * min(1, pause / FULL_STOP)
                if place not in reached or total < reached[place][0]:
                    reached[place] = (total, [*chosen, place])
        ways = reached
    whole = []
    for place, (cost, chosen) in ways.items():
        fit = misfit(end - place, len(texts) - 1)
        if fit is not None:
            whole.append((cost + fit, chosen))
    return [round(place * rate) for place in min(whole)[1]] if whole else None


def cut(samples, rate, texts):
    """The passage's sound for each text; None when it can't be told apart."""
    places = cuts(samples, rate, texts)
    if places is None:
        return None
    return [samples[since:to] for since, to in zip([0, *places], [*places, len(samples)])]
