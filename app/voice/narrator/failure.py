"""Failures that are told to the person."""


class Failure(Exception):
    """
    A failure whose message is the whole sentence that the person reads. The suite goes by its code: 'offline' when a
    service gave no answer, 'key' when it refuses the app, 'no_model' when a model isn't on this computer.
    """

    def __init__(self, sentence, memory=False, cancelled=False, code=''):
        super().__init__(sentence)
        self.memory = memory
        self.cancelled = cancelled
        self.code = code


def stopped():
    return Failure('Stopped.', cancelled=True)
