import { normText } from '../../../shared/util/norm-text.ts'
import { wordSet } from '../../../shared/util/words.ts'
import type { ProjectRecord } from './project-record.ts'

const GENERIC_WORDS = wordSet(`
  a an the my our your new old untitled this that it app apps application web website site page pages home landing
  project projects repo repository folder code src source main master dev test tests demo example examples sample
  template starter boilerplate playground sandbox tmp temp frontend backend client server api ui app2 docs
  dashboard admin portal package packages monorepo workspace worktree build dist public www prototype mvp v1 v2
`)

/** Whether a name fits so many projects that it identifies none, such as "my app". */
export const isGenericName = (key: string): boolean => key.split(' ').every((word) => GENERIC_WORDS.has(word))

/** The names in the form in which they are compared, without the generic ones. */
export const nameKeys = ({
  names = [],
  brand = '',
}: Partial<Pick<ProjectRecord, 'names' | 'brand'>>): string[] => [
  ...new Set([...names, brand].map(normText).filter((key) => key !== '' && !isGenericName(key))),
]
