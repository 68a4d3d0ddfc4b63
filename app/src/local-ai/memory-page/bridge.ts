// The page's only way to the main process.

desktop.expose('memHelper', {
  state: () => desktop.request('xt:mem-state'),
  quit: (id: unknown) => desktop.request('xt:mem-quit', String(id ?? '')),
  show: (id: unknown) => desktop.request('xt:mem-show', String(id ?? '')),
  unloadWriting: (what: unknown) => desktop.request('xt:mem-unload', what === 'voice' ? 'voice' : 'text'),
  stopWaiting: () => desktop.request('xt:mem-stop-waiting'),
  onUpdate: (callback: unknown) =>
    desktop.on('xt:mem-update', state => {
      if (typeof callback === 'function') callback(state)
    }),
})
