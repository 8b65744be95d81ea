import { join } from 'node:path'

/**
 * The folder for private copies of projects. Many build tools fail below a path with a space, such as macOS's
 * "Application Support".
 */
export const workFolder = (userData: string, name: string): string =>
  join(userData.replace('/Library/Application Support/', '/Library/'), name)

export const tasksFolder = (userData: string): string => workFolder(userData, 'tasks')
