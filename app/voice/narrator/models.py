"""The folder of the models: which are there, and how one is fetched."""

import errno
import os
import re
import threading

from .failure import Failure

REPO = re.compile(r'[\w-][\w.-]*/[\w-][\w.-]*')
# Written beside a model's files once all of them are there.
WHOLE = 'whole.txt'
# The same weights again, for other programs.
OTHER_FORMS = re.compile(r'\.(?:h5|msgpack|ot|onnx|onnx_data|tflite)$')


class Models:
    def __init__(self, folder):
        # The libraries look there too. Big files come down in a way that carries on after a break.
        os.environ.setdefault('HF_HOME', folder)
        os.environ.setdefault('HF_HUB_DISABLE_XET', '1')
        self.hub = os.environ.get('HF_HUB_CACHE') or os.path.join(os.environ['HF_HOME'], 'hub')

    def _folder(self, repo):
        if not isinstance(repo, str) or not REPO.fullmatch(repo):
            raise Failure('Unknown voice model.')
        return os.path.join(self.hub, f'models--{repo.replace("/", "--")}')

    def find(self, repo):
        """Where a whole model lies; None when it isn't there, or only some of it."""
        try:
            folder = self._folder(repo)
            with open(os.path.join(folder, WHOLE), encoding='utf-8') as file:
                snapshot = os.path.join(folder, 'snapshots', os.path.basename(file.read().strip()))
        except (OSError, Failure):
            return None
        return snapshot if os.path.isdir(snapshot) else None

    def get(self, repo, what='This voice’s model'):
        found = self.find(repo)
        if found:
            return found
        raise Failure(f'{what} isn’t on this computer. Set it up in AI set-up › Voices, then try again.')

    def _got(self, folder):
        """Bytes that came down, of finished files and others."""
        try:
            return sum(entry.stat().st_size for entry in os.scandir(os.path.join(folder, 'blobs')))
        except OSError:
            return 0

    def download(self, repo, tell):
        """Fetches a model; what came down before is used again."""
        folder = self._folder(repo)
        from huggingface_hub import HfApi, snapshot_download

        over = threading.Event()
        watch = None
        try:
            files = HfApi().model_info(repo, files_metadata=True).siblings
            names = {file.rfilename for file in files}
            wanted = [file for file in files if not OTHER_FORMS.search(file.rfilename)]
            if 'model.safetensors' in names:
                wanted = [file for file in wanted if file.rfilename != 'pytorch_model.bin']
            total = sum(file.size or 0 for file in wanted)

            def report():
                while not over.wait(0.5):
                    tell('download', got=min(total, self._got(folder)), total=total)

            watch = threading.Thread(target=report, daemon=True)
            watch.start()
            snapshot = snapshot_download(repo, cache_dir=self.hub, allow_patterns=[file.rfilename for file in wanted])
        except Exception as error:
            if getattr(error, 'errno', None) == errno.ENOSPC:
                raise Failure('The disk is full. Free some space, then try again.') from error
            if self.find(repo):
                return {}
            raise Failure(
                'The download stopped. Check your connection, then press Try again: it carries on where it stopped.'
            ) from error
        finally:
            over.set()
            if watch:
                watch.join()
        part = os.path.join(folder, f'{WHOLE}.part')
        with open(part, 'w', encoding='utf-8') as file:
            file.write(os.path.basename(snapshot))
        os.replace(part, os.path.join(folder, WHOLE))
        tell('download', got=total, total=total)
        return {}
