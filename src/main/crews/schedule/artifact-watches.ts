/*
 * Keeps the watches on artifact folders in line with what the crew waits for at the moment. Each
 * sync derives the wanted producers from the crew's record, ends the watches that are no longer
 * wanted and starts those that are lacking. The crew's map of stop functions is the state they
 * share, so a sync without a change in the crew leaves running watches alone.
 */
import { watch } from 'node:fs'
import { join } from 'node:path'
import { isCrewActive, isSettled } from '../../../shared/crews/crew.ts'
import { needOf } from '../../../shared/crews/plan.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { unrefTimer } from '../../../shared/util/unref-timer.ts'
import { type LiveCrew, specOf, workerOf } from '../record/live-crew.ts'

const ARTIFACT_WATCH_DEBOUNCE_MS = 150

/** Calls back shortly after something changed in the folder. Returns a function that ends the watch. */
function watchArtifactFolder(folder: string, onChange: () => void): () => void {
  let timer: NodeJS.Timeout | undefined
  const watcher = watch(folder, { recursive: true, persistent: false }, () => {
    // Each event starts the wait again, so a burst gives one call: events at 0, 100 and 200 ms
    // lead to a call at about 350 ms.
    clearTimeout(timer)
    timer = setTimeout(onChange, ARTIFACT_WATCH_DEBOUNCE_MS)
    unrefTimer(timer)
  })
  const stop = () => {
    clearTimeout(timer)
    watcher.close()
  }
  // Without a listener, Node would throw the watcher's error as an uncaught exception.
  watcher.on('error', stop)
  return stop
}

/** The working producers of files for which a worker waits. */
function watchedProducers(live: LiveCrew): Set<string> {
  const { run } = live.record
  // The empty set makes the next sync end every watch of the crew.
  if (!isCrewActive(run) || live.isTornDown) return new Set()
  const waiting = run.workers.filter(({ state }) => state === 'waiting')
  const producers = waiting
    .flatMap(({ id }) => specOf(live, id)?.needs ?? [])
    .map((entry) => workerOf(live, needOf(entry).producer))
  // A producer without a task has not started, and a settled one has ended. Two workers that wait
  // for the same producer share one watch.
  return new Set(producers.flatMap((worker) => (worker?.taskId && !isSettled(worker) ? [worker.id] : [])))
}

/** Watches the folders in which a file can appear that lets another worker start. */
export function syncArtifactWatches(live: LiveCrew, onChange: () => void): void {
  const { artifactWatches, paths } = live
  const wanted = watchedProducers(live)
  for (const [id, stop] of artifactWatches) {
    if (wanted.has(id)) continue
    stop()
    artifactWatches.delete(id)
  }
  for (const id of wanted) {
    if (artifactWatches.has(id)) continue
    // A watch that could not start is not put in the map, so the next sync tries it again.
    try {
      artifactWatches.set(id, watchArtifactFolder(join(paths.artifactsRoot, id), onChange))
    } catch (error) {
      console.warn('[jarn-crew] artifact watch unavailable:', messageOf(error))
    }
  }
}

export function stopArtifactWatches({ artifactWatches }: LiveCrew): void {
  for (const stop of artifactWatches.values()) stop()
  artifactWatches.clear()
}
