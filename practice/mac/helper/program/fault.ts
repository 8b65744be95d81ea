import type { Writable } from 'node:stream'

/** Ends this process as a crash does, having said nothing or the first half of its answer. */
export function breakOff(fault: 'die' | 'half', answer: string, to: Writable) {
  const end = () => process.kill(process.pid, 'SIGKILL')
  if (fault === 'half') to.write(answer.slice(0, answer.length / 2), end)
  else end()
}
