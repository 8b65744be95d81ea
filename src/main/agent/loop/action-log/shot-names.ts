export const SHOT_DIR = /^[\w-]{1,80}$/
export const SHOT_NAME = /^(?!.*\.\.)[\w.-]{1,80}\.jpg$/

/** The name of the folder that holds an ask's screenshots. */
export const askDirOf = (askId: string): string => askId.replace(/[^\w-]/g, '_').slice(0, 80) || '_'

/** Whether the text is "<shot folder>/<shot name>", and so cannot lead out of the capsule folder. */
export function isShotPath(path: string): boolean {
  const [folder = '', name = '', ...rest] = path.split('/')
  return rest.length === 0 && SHOT_DIR.test(folder) && SHOT_NAME.test(name)
}
