import { join } from 'node:path'

/**
 * The folder in which the private copies of projects lie. Many build tools fail below a path with a space, such as macOS's
 * "Application Support".
 */
const workFolder = (userData: string): string =>
  userData.replace('/Library/Application Support/', '/Library/')

export const tasksFolder = (userData: string): string => join(workFolder(userData), 'tasks')
/** Holds the written findings of finished tasks. */
export const reportsFolder = (userData: string): string => join(userData, 'reports')
export const crewsFolder = (userData: string): string => join(workFolder(userData), 'crews')
/** Keeps the program that uses simulated iPhones. */
export const agentFolder = (userData: string): string => join(workFolder(userData), 'simulator-agent')
