// A browser's own page can't look into a site's frame, so each page says where it is and what it asks for.
const tell = (message) => window.parent !== window && window.parent.postMessage(message, '*')

tell({ kind: 'shown', address: location.href, title: document.title })

document.addEventListener('click', (event) => {
  const link = event.target instanceof Element && event.target.closest('a[href]')
  if (!link) return
  const address = link.href
  if (link.hasAttribute('download')) tell({ kind: 'download', address })
  else if (!/^https?:/.test(address)) tell({ kind: 'open', address })
  else if (link.target === '_blank' || event.metaKey || event.ctrlKey) tell({ kind: 'new-tab', address })
  else return
  event.preventDefault()
})
