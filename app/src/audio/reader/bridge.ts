// The panel's only way to the reading window; the site's page has none.

desktop.expose('reader', {
  state: () => desktop.request('xa-reader:state'),
  go: (address: unknown) => desktop.request('xa-reader:go', String(address ?? '')),
  nav: (what: unknown) => desktop.request('xa-reader:nav', String(what)),
  add: (next: unknown) => desktop.request('xa-reader:add', Boolean(next)),
  first: () => desktop.request('xa-reader:first'),
  readOn: (on: unknown) => desktop.request('xa-reader:readOn', Boolean(on)),
  remove: (place: unknown) => desktop.request('xa-reader:remove', Number(place)),
  done: () => desktop.request('xa-reader:done'),
  cancel: () => desktop.request('xa-reader:cancel'),
  onState: (callback: unknown) =>
    desktop.on('xa-reader:state', state => {
      if (typeof callback === 'function') callback(state)
    }),
})
