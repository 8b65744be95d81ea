/*
 * Shows one project from top to bottom: its head, next step, pipeline, journey, facts, stack plan,
 * copies, timeline, memory and removal. Data comes from the view, and changes go through the hub.
 * The pipeline takes the first three facts and the grid shows the whole list, so the order of the
 * facts matters: code, hosting and live site must come first.
 */
import { useRef, useState } from 'react'
import type { StackPlan } from '../../../../shared/roadmap/roadmap.ts'
import { Button } from '../../../ui/kit/controls/button.tsx'
import text from '../../controls/text.module.css'
import { ConfirmQuestion } from '../rows/confirm-question.tsx'
import { CopiesList } from './details/copies-list.tsx'
import { ProjectMemory } from './details/project-memory.tsx'
import { StackRow } from './details/stack-row.tsx'
import { freshnessLine } from './freshness-line.ts'
import type { RoadmapHub } from './hub.ts'
import { JourneyBar } from './journey/journey-bar.tsx'
import type { ProjectView } from './model/records.ts'
import { FactsGrid } from './overview/facts-grid.tsx'
import { NextActionBand } from './overview/next-action-band.tsx'
import { PipelineStrip } from './overview/pipeline-strip.tsx'
import { ToolMark } from './overview/tool-mark.tsx'
import styles from './roadmap.module.css'
import { ProjectTimeline } from './timeline/project-timeline.tsx'

/** Its code, its hosting and its live site. */
const PIPELINE_LENGTH = 3

interface ProjectDetailProps {
  view: ProjectView
  isRefreshing: boolean
  /**
   * Two of its functions, openProject and connectFolder, are handed on without the hub, so they
   * must work without "this".
   */
  hub: RoadmapHub
}

/** Where one project stands, and its next step. */
export function ProjectDetail({ view, isRefreshing, hub }: ProjectDetailProps) {
  const { key, name, mark, summary, provenance, freshness, roadmap } = view
  // Held here and passed down with its setter, so the draft belongs to this page and not to the
  // row that edits it. It is separate from the saved plan, which comes from the roadmap.
  const [stackDraft, setStackDraft] = useState<StackPlan | null>(null)
  // The list of copies appears from two copies on. The choice outlives it if the list goes away
  // for a while.
  const [chosenCopy, setChosenCopy] = useState<number | null>(null)
  const [isRemoving, setIsRemoving] = useState(false)
  // The button that opens the question, kept so that the focus can return to it.
  const removal = useRef<HTMLButtonElement>(null)
  // Serves the refresh button and the band. The band passes a key, which is ignored here: this
  // page assesses its own project.
  const assess = () => hub.refreshProject(key)
  // Spread into the timeline and the memory, so its field names must match their props. A project
  // without a folder has an empty path.
  const project = { name, path: roadmap.repo.project_path ?? '' }

  return (
    <>
      <header className={styles.projectHead}>
        <ToolMark logo={mark} label={name} size={36} />
        <div>
          <h1>{name}</h1>
          <p className={text.note}>
            {provenance === 'planned' && 'Planned · '}
            {freshnessLine(freshness)}
          </p>
        </div>
        <Button small disabled={isRefreshing} onClick={assess}>
          {isRefreshing ? 'Refreshing…' : 'Refresh'}
        </Button>
        {summary && <p className={styles.summary}>{summary}</p>}
      </header>
      <NextActionBand
        action={view.next}
        onAssess={assess}
        onOpen={hub.openProject}
        onConnectFolder={hub.connectFolder}
      />
      <PipelineStrip hops={view.facts.slice(0, PIPELINE_LENGTH)} />
      <JourneyBar roadmap={roadmap} journey={view.journey} />
      <FactsGrid facts={view.facts} onConnectFolder={hub.connectFolder} />
      <StackRow
        stack={view.stack}
        saved={roadmap.stack_plan ?? {}}
        draft={stackDraft}
        onDraft={setStackDraft}
        onSave={(plan) => hub.saveStackPlan(key, plan)}
      />
      {view.copies.length > 1 && (
        <CopiesList copies={view.copies} selected={chosenCopy} onSelect={setChosenCopy} />
      )}
      <ProjectTimeline {...project} repoKey={key} roadmap={roadmap} />
      <ProjectMemory {...project} repository={key} />
      <div className={styles.removal}>
        <Button
          ref={removal}
          small
          tone="plain"
          aria-expanded={isRemoving}
          onClick={() => setIsRemoving(!isRemoving)}
        >
          Remove from this list
        </Button>
        {isRemoving && (
          <ConfirmQuestion
            question={`Remove ${name} and its plan from Jarn? Your files stay as they are.`}
            action="Remove"
            onConfirm={() => hub.removeProject(key)}
            onClose={() => {
              setIsRemoving(false)
              // The question takes its focused button with it when it closes, and keyboard users
              // would lose their place. The page doesn't scroll for this.
              removal.current?.focus({ preventScroll: true })
            }}
          />
        )}
      </div>
    </>
  )
}
