import { existsSync, mkdirSync, realpathSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'

const FOLDERS = ['Desktop', 'Documents', 'Downloads', 'Library', '.Trash']
const FIRST_FILES = {
  'Desktop/To do.txt': 'Call the plumber\nReturn the library books\nBuy stamps\n',
  'Documents/Travel plan.txt': 'Thursday: train at 08:12, platform 4\nFriday: boat to the island\n',
  'Documents/Letters/Landlord.txt':
    'Dear Ms Okafor,\n\nthe kitchen tap drips again.\n\nKind regards\nRobin\n',
  'Documents/Budget.csv': 'item,amount\nrent,920\nfood,310\ntrain,86\n',
}

export const homeIn = (worldFolder: string): string => join(worldFolder, 'Users', 'robin')

/** Creates the world's home folder, with a few files the first time, and returns its real path. */
export function prepareHome(worldFolder: string): string {
  const home = homeIn(worldFolder)
  const isNew = !existsSync(join(home, '.Trash'))
  for (const name of FOLDERS) mkdirSync(join(home, name), { recursive: true })
  for (const [name, text] of isNew ? Object.entries(FIRST_FILES) : []) {
    const path = join(home, name)
    mkdirSync(dirname(path), { recursive: true })
    if (!existsSync(path)) writeFileSync(path, text)
  }
  return realpathSync(home)
}
