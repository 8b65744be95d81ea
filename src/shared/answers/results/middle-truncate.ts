const MIN_LIMIT = 8
const MIN_ROOM = 6
const TAIL_SHARE = 0.4

/** Shortens a file's name in the middle, so that its end and its extension stay readable. */
export function middleTruncate(name = '', limit = 40): string {
  if (name.length <= limit || limit < MIN_LIMIT) return name
  const extension = /\.[a-z\d]{1,6}$/i.exec(name)?.[0] ?? ''
  const room = limit - extension.length - 1
  if (room < MIN_ROOM) return `${name.slice(0, limit - 1)}…`
  const tail = Math.ceil(room * TAIL_SHARE)
  return `${name.slice(0, room - tail)}…${name.slice(-tail - extension.length)}`
}
