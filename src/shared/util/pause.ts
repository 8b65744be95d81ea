import { unrefTimer } from './unref-timer.ts'

/** Waits without keeping the process alive. */
export const pause = (ms: number): Promise<void> => new Promise((done) => unrefTimer(setTimeout(done, ms)))
