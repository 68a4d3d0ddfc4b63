"""The graphics card: whether there is one, how full it is, and what a failure for want of memory looks like."""

import gc
import sys


def device():
    import torch

    if torch.cuda.is_available():
        return 'cuda'
    return 'mps' if torch.backends.mps.is_available() else 'cpu'


def number_type(place):
    """The kind of numbers that models are quickest and safe with there."""
    import torch

    if place != 'cuda':
        return torch.float32
    # Cards before the RTX 30 series only pretend to know bfloat16.
    return torch.bfloat16 if torch.cuda.get_device_capability()[0] >= 8 else torch.float16


def is_full(error):
    return isinstance(error, MemoryError) or 'out of memory' in str(error).lower()


def is_broken(error):
    """After such a failure the card does nothing more for this process."""
    return 'CUDA error' in str(error) and not is_full(error)


def memory():
    """Free and whole memory in GB; None without a card of its own."""
    torch = sys.modules.get('torch')
    if not torch or not torch.cuda.is_available():
        return None
    free, total = torch.cuda.mem_get_info()
    return {'free_gb': round(free / 2**30, 1), 'total_gb': round(total / 2**30, 1)}


def free():
    """Free memory in GB, 0 without a card of its own."""
    return (memory() or {'free_gb': 0})['free_gb']


def tidy():
    """Gives back what no model holds any more."""
    gc.collect()
    torch = sys.modules.get('torch')
    if not torch:
        return
    if torch.cuda.is_available():
        torch.cuda.empty_cache()
    elif torch.backends.mps.is_available():
        torch.mps.empty_cache()
