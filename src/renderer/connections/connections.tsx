/*
 * Draws the connections window: a sidebar, a searchable catalog and a panel that slides in with
 * the details or a form. One store, made on the first render, holds the service views; they become
 * cards, and a click on a card either connects the service or opens a panel page. Requests that
 * come over the window bridge open the same pages, through the same function as the clicks. What
 * the panel shows and whether it is open are separate states, so closing it leaves its content in
 * place.
 */
import { Search, X } from 'lucide-react'
import { useCallback, useEffect, useMemo, useState, useSyncExternalStore } from 'react'
import { CUSTOM_SERVER_PRESETS } from '../../shared/connectors/presets.ts'
import type { ServiceRequest } from '../../shared/connectors/requests.ts'
import type { ConnectionsRequest } from '../../shared/ipc/connections-window.ts'
import { withoutWaiting } from '../shared/bridge/without-waiting.ts'
import { usePageVisible } from '../shared/use-page-visible.ts'
import { Button, IconButton } from '../ui/kit/controls/button.tsx'
import { Input, InputClear, InputGroup } from '../ui/kit/forms/input.tsx'
import { ToastRegion } from '../ui/kit/toasts/toast-region.tsx'
import { toast } from '../ui/kit/toasts/toaster.ts'
import { Catalog } from './catalog/catalog.tsx'
import { Sidebar } from './catalog/sidebar.tsx'
import styles from './connections.module.css'
import { type CatalogCard, catalogCards } from './model/cards.ts'
import type { ServiceDetail } from './model/detail.ts'
import type { SidebarItem } from './model/sections.ts'
import { AddServerPanel } from './panel/add-server-panel.tsx'
import { RequestPanel } from './panel/request-panel.tsx'
import { ServicePanel } from './panel/service-panel.tsx'
import { SidePanel } from './panel/side-panel.tsx'
import { createServices } from './services.ts'

/** Grows out of the island when it is shown, and shrinks back before it closes. */
function useWindowMotion(): 'hidden' | 'open' | 'closing' {
  const isVisible = usePageVisible()
  // A window that other windows have covered counts as hidden, but it doesn't grow again.
  const [wasShown, setWasShown] = useState(isVisible)
  // Setting state during a render makes React render again at once, and the test of wasShown keeps
  // that from looping. Nothing sets it back to false, so a covered window stays 'open'.
  if (isVisible && !wasShown) setWasShown(true)
  const [isClosing, setIsClosing] = useState(false)
  useEffect(() => window.jarnConnectors.onWindowClosing(() => setIsClosing(true)), [])
  // This has to come before the test of wasShown, which stays true while the window closes and
  // would otherwise hide the 'closing' state.
  if (isClosing) return 'closing'
  return wasShown ? 'open' : 'hidden'
}

export function Connections() {
  // The initializer keeps one store across renders. A store made in the render body would be
  // loaded anew on each render and lose its subscribers.
  const [services] = useState(() => {
    const created = createServices(window.jarnConnectors)
    // The list arrives while the page is drawn for the first time.
    void created.load()
    return created
  })
  // React compares the results of get by identity, so the store must return the same object until
  // something changes.
  const state = useSyncExternalStore(services.subscribe, services.get)
  const { views, isListFailed } = state
  const [selected, setSelected] = useState<SidebarItem>('all')
  const [query, setQuery] = useState('')
  /** Kept while the panel slides out. */
  const [page, setPage] = useState<ConnectionsRequest>()
  const [isPanelOpen, setIsPanelOpen] = useState(false)
  const motion = useWindowMotion()
  // Until the list is there, views is empty and there are no cards. The memo keeps the same array
  // while the views stay the same, even as the user types a query.
  const cards = useMemo(() => (views ? catalogCards(views) : []), [views])

  // It has no dependencies and so keeps its identity, which lets the effect below subscribe once
  // instead of on each render.
  const show = useCallback((next: ConnectionsRequest) => {
    setPage(next)
    setIsPanelOpen(true)
  }, [])
  const close = () => setIsPanelOpen(false)

  useEffect(() => {
    const takeRequest = () =>
      void window.jarnConnectors.takePending().then((request) => request && show(request))
    // The first call picks up a request made before this page was listening. Later signals only
    // say that there is one, and takePending fetches it; an empty answer leaves the panel as it
    // is.
    takeRequest()
    return window.jarnConnectors.onWindowRequested(takeRequest)
  }, [show])

  const openCard = useCallback(
    ({ preset, service }: CatalogCard) => {
      // For a card without a preset this finds nothing, and the url isn't used. An id that is not
      // in the list opens the form with an empty address.
      const url = CUSTOM_SERVER_PRESETS.find(({ id }) => id === preset)?.url ?? ''
      show(preset ? { show: 'add-server', url } : { show: 'service', service })
    },
    [show],
  )
  const act = useCallback(
    (card: CatalogCard) => {
      // Only these two kinds can start from the card itself. A key or a preset needs input first,
      // and a card without an action has only details to show, so those open the panel.
      const { kind } = card.cardAction ?? {}
      if (kind === 'connect' || kind === 'reconnect') void services.connect(card.service)
      else openCard(card)
    },
    [services, openCard],
  )
  async function tryAsk(ask: string, { service, tryMode }: ServiceDetail): Promise<void> {
    // An ask that needs the service waits for the connection, and is not sent if connecting
    // doesn't succeed.
    if (tryMode === 'connect_then_ask' && !(await services.connect(service))) return
    // A rejected call is turned into the same answer as a refused one, so both end in the toast.
    const { ok } = await window.jarnIsland.submitAsk(ask).catch(() => ({ ok: false }))
    if (!ok) toast.error('Jarn could not take that ask. Try again in a moment.')
  }
  const send = (request: ServiceRequest) => window.jarnConnectors.request(request)

  function panelPage() {
    if (page?.show === 'add-server') {
      const { url = '' } = page
      const open = (service: string) => show({ show: 'service', service })
      // The key gives each address its own form: opening the panel for another preset drops what
      // was typed for the last one.
      return <AddServerPanel key={url} url={url} services={services} state={state} open={open} />
    }
    if (page?.show === 'request') {
      // These two sidebar items are not groups, so a request made from them carries no group.
      const group = selected === 'all' || selected === 'connected' ? undefined : selected
      const { name = '' } = page
      return (
        <RequestPanel
          key={name}
          startingName={name}
          group={group}
          cards={cards}
          open={openCard}
          send={send}
        />
      )
    }
    // The view is looked up again on each render, so the panel follows changes in the store. If
    // the service is no longer in the list, the result is null and the panel counts as closed.
    const view = views?.find(({ service }) => service === page?.service)
    if (!view) return null
    const { service, name } = view
    return (
      <ServicePanel
        key={service}
        view={view}
        services={services}
        state={state}
        close={close}
        tryAsk={(ask, detail) => void tryAsk(ask, detail)}
        requestSoon={() => send({ name, service, source: 'soon' })}
      />
    )
  }
  // Called as a function, not drawn as a component, so that the result can be tested for null. A
  // component defined in here would also be a new type on each render, and its forms would lose
  // their state.
  const panel = panelPage()

  return (
    <div className={styles.window} data-motion={motion}>
      <Sidebar
        cards={cards}
        selected={query.trim() ? undefined : selected}
        select={(item) => {
          setSelected(item)
          // While there is a query the sidebar marks no item, so choosing one has to end the
          // search for the choice to show.
          setQuery('')
        }}
        addServer={() => show({ show: 'add-server' })}
      />
      <main className={styles.main}>
        <div className={styles.bar}>
          <InputGroup className={styles.search}>
            <Search size={14} aria-hidden="true" />
            <Input aria-label="Search services" placeholder="Search" value={query} onValueChange={setQuery} />
            <InputClear />
          </InputGroup>
          <IconButton label="Close" onClick={() => withoutWaiting(window.jarnConnectors.closeWindow)}>
            <X size={16} aria-hidden="true" />
          </IconButton>
        </div>
        <div className={styles.list} aria-busy={!views}>
          {views && (
            <Catalog
              cards={cards}
              selected={selected}
              query={query}
              act={act}
              services={state}
              showAll={() => setSelected('all')}
              open={openCard}
              request={(name) => show({ show: 'request', name })}
            />
          )}
          {isListFailed && (
            <div className={styles.failed} role="alert">
              <p>Jarn could not read the list of services.</p>
              <Button onClick={() => services.load()}>Try again</Button>
            </div>
          )}
        </div>
      </main>
      <SidePanel open={isPanelOpen && panel !== null} close={close}>
        {panel}
      </SidePanel>
      <ToastRegion />
    </div>
  )
}
