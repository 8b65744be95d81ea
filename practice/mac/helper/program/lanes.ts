/** Work of these lanes goes one after the other: input, and heavy reads. */
const inTurn = new Set([1, 3])

interface Job {
  id: number
  lane: number
  run(): Promise<void>
  /** It leaves the queue without having run. */
  drop(): void
}

/** Orders a daemon's work. Quick reads and pictures never wait. */
export function createLanes() {
  const waiting = new Map<number, Job[]>()
  const running = new Map<number, Job>()

  async function start(job: Job) {
    running.set(job.id, job)
    await job.run()
    running.delete(job.id)
  }

  async function work(lane: number, queue: Job[]) {
    for (let job = queue[0]; job; job = queue[0]) {
      queue.shift()
      await start(job)
    }
    waiting.delete(lane)
  }

  function dropFrom(queue: Job[], which: (job: Job) => boolean): number {
    const dropped = queue.filter(which)
    for (const job of dropped) {
      queue.splice(queue.indexOf(job), 1)
      job.drop()
    }
    return dropped.length
  }

  return {
    add(job: Job) {
      const queue = waiting.get(job.lane)
      if (queue) queue.push(job)
      else if (inTurn.has(job.lane)) {
        const first = [job]
        waiting.set(job.lane, first)
        void work(job.lane, first)
      } else void start(job)
    },
    /** Answers whether the job runs already, so that it must be stopped where it works. */
    cancel(id: number): boolean {
      for (const queue of waiting.values()) dropFrom(queue, (job) => job.id === id)
      return running.has(id)
    },
    /** Drops the input that has not begun; answers how much. */
    dropInput: () => dropFrom(waiting.get(1) ?? [], () => true),
  }
}
