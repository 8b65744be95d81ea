/*
 * Times how long a pushed list of background tasks takes to show up in the sample's page. The
 * tasks are built here and handed to the page, where a function emits them as the main process
 * would, 30 times, and waits for each list to appear. The shortest run is the figure.
 */
import type { Figure } from '../../scripts/figure.ts'
import type { playMainProcess } from '../../src/renderer/island/main-process.testing.ts'
import { sampleStep, sampleTask } from '../../src/renderer/island/tasks/task.testing.ts'
import type { BackgroundTask } from '../../src/shared/tasks/task.ts'
import { openGallery } from './open-gallery.ts'

const TASKS = 100
const STEPS = 40
const RUNS = 30

/** Runs in the gallery's page, on the one sample that it shows. Returns the shortest time. */
async function pushLists({ tasks, runs }: { tasks: BackgroundTask[]; runs: number }): Promise<number> {
  type Main = ReturnType<typeof playMainProcess>
  const { document: doc, main } = document.querySelector('iframe')!.contentWindow as Window & { main: Main }
  const times: number[] = []
  for (let run = 0; run < runs; run++) {
    // The text differs in each run, so finding it proves that this run's list was drawn. "Running
    // test 1" is also a part of "Running test 10", but run 10 comes later.
    const activity = `Running test ${run}`
    // Cloned before the clock starts, so that a run pushes new objects, as a real update would,
    // without the copying being timed.
    const list = structuredClone(tasks).map((task) => ({ ...task, activity }))
    const start = performance.now()
    main.emit('jarn:domain:background', 'jarn:backgroundTasks:update', list)
    while (!doc.body.textContent.includes(activity)) {
      // A message gives the page a turn without waiting for a frame or a timer's minimum delay,
      // either of which would blur a time that is held to 16 ms.
      const { port1, port2 } = new MessageChannel()
      await new Promise((resolve) => {
        port1.onmessage = resolve
        port2.postMessage(null)
      })
    }
    // Forces the layout.
    doc.querySelector('.notch')!.getBoundingClientRect()
    times.push(performance.now() - start)
    await new Promise((resolve) => setTimeout(resolve, 50))
  }
  return Math.min(...times)
}

export default async function measureTaskList(): Promise<Figure[]> {
  // All tasks share these 40 steps. With 100 tasks that makes 4000 steps and 2 million characters
  // of output in a list.
  const steps = Array.from({ length: STEPS }, (_, index) =>
    sampleStep(`Read src/file-${index}.ts`, 'read_file', { output: 'x'.repeat(500) }),
  )
  const tasks = Array.from({ length: TASKS }, (_, index) =>
    sampleTask({ id: String(index), projectPath: `/code/${index}`, steps }),
  )
  const gallery = await openGallery()
  try {
    const page = await gallery.show({ theme: 'dark', cutout: false }, '^tasks one$')
    const value = await page.evaluate(pushLists, { tasks, runs: RUNS })
    return [{ name: `a pushed list of ${TASKS} tasks drawn`, value, unit: 'ms', limit: 16 }]
  } finally {
    await gallery.close()
  }
}
