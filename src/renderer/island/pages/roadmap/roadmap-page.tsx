/*
 * Renders the roadmap page from one state object that a hub owns. The page component keeps one
 * hub, subscribes to its state and starts it after mounting, and Contents picks one screen from
 * that state. User actions go back as calls to the hub, and its next state decides what is drawn.
 */
import { useEffect, useState, useSyncExternalStore } from 'react'
import text from '../../controls/text.module.css'
import { EmptyState, EmptyStateSuggestion } from '../entries/empty-state.tsx'
import { PageHead } from '../rows/page-head.tsx'
import { tourDemoRoadmap } from '../tour-samples/roadmap.ts'
import { useTourDemo } from '../tour-samples/tour-demo.ts'
import { AddProject } from './add-project.tsx'
import { createRoadmapHub, type HubState, type RoadmapHub } from './hub.ts'
import { IdeaForm } from './idea-form.tsx'
import { ProjectsOverview } from './overview/projects-overview.tsx'
import { ProjectDetail } from './project-detail.tsx'
import styles from './roadmap.module.css'
import { createRoadmapSource } from './source.ts'

const Skeleton = () => (
  <div className={styles.skeleton} role="status" aria-label="Loading">
    <i />
    <i />
    <i />
  </div>
)

function Contents({ state, hub }: { state: HubState; hub: RoadmapHub }) {
  const { overview, openKey, view, action, form } = state
  if (!overview || overview.state === 'loading') return <Skeleton />
  if (overview.state === 'signed_out')
    return <EmptyState title="Sign in first" about="Your roadmaps belong to your account." />
  // The idea form comes before the failed and empty cases, so it opens even without a list of
  // projects. The add form needs no such place, because an empty overview shows AddProject anyway.
  if (form === 'idea')
    return (
      <>
        <PageHead title="A new project" backTo="Back" onBack={() => hub.showForm(null)} />
        <IdeaForm isBusy={action !== null} onSubmit={hub.planIdea} onAddFolder={() => hub.showForm('add')} />
      </>
    )
  if (overview.state === 'failed')
    return (
      <EmptyState title="Could not load your projects" about="Check your connection and try again.">
        <EmptyStateSuggestion index={0} onClick={hub.retry}>
          Try again
        </EmptyStateSuggestion>
      </EmptyState>
    )
  if (overview.state === 'empty') return <AddProject state={state} hub={hub} />
  if (form === 'add')
    return (
      <>
        <PageHead backTo="Projects" onBack={() => hub.showForm(null)} />
        <AddProject state={state} hub={hub} />
      </>
    )
  // Any running action makes the list busy, but only a "map" action also names its folder: during
  // a refresh, isBusy is true and mappingPath is undefined.
  if (openKey === null)
    return (
      <ProjectsOverview
        overview={overview}
        mappingPath={action?.kind === 'map' ? action.path : undefined}
        isBusy={action !== null}
        onOpen={hub.openProject}
        onNewIdea={() => hub.showForm('idea')}
        onAddFolder={hub.chooseFolder}
        onConnectFolder={hub.connectFolder}
        onRefreshAll={hub.refreshAll}
        onAddProject={() => hub.showForm('add')}
        onMapFolder={hub.mapFolder}
        onAssess={hub.refreshProject}
      />
    )
  // The head stays outside the check of the view, so the user can go back while a project loads.
  // The key remounts the detail for another project, so no local state carries over.
  return (
    <>
      <PageHead backTo="Projects" onBack={hub.showList} />
      {view ? (
        <ProjectDetail key={view.key} view={view} isRefreshing={action?.kind === 'refresh'} hub={hub} />
      ) : (
        <Skeleton />
      )}
    </>
  )
}

/** Where the user's projects stand, and the next step of each. */
export function ProjectHubPage() {
  const isTour = useTourDemo()
  // The initialiser makes the hub once, so isTour counts only at the first render.
  const [hub] = useState(() =>
    createRoadmapHub(
      createRoadmapSource(window.jarn, isTour ? tourDemoRoadmap(Date.now()) : undefined),
      window.jarn,
    ),
  )
  // Both functions are passed without their hub, so they must not rely on `this`. The state must
  // stay the same object until something changes, or React would render again and again.
  const state = useSyncExternalStore(hub.subscribe, hub.state)
  // Whatever start returns becomes the effect's cleanup.
  useEffect(() => hub.start(), [hub])
  return (
    <div className={styles.page}>
      <p className={text.note} data-tone="danger" role="alert">
        {state.error}
      </p>
      <Contents state={state} hub={hub} />
    </div>
  )
}
