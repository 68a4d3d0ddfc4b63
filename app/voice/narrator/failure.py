"""Failures that are told to the person."""


class Failure(Exception):
    """A failure whose message is the whole sentence that the person reads."""

    def __init__(self, sentence, memory=False, cancelled=False):
        super().__init__(sentence)
        self.memory = memory
        self.cancelled = cancelled


def stopped():
    return Failure('Stopped.', cancelled=True)
