import { useEffect, useState } from 'react'
import type { LoopScope } from '../../../shared/loop/controls.ts'
import { countOf } from '../../../shared/util/words.ts'
import { classNames } from '../../shared/class-names.ts'
import text from '../controls/text.module.css'
import styles from './panel.module.css'

const MOST_NAMED_SERVICES = 2

/** Says in one line what an ask may read: the app in front, the services, and what the user keeps from Jarn. */
export function scopeWords(scope: LoopScope): string {
  const { frontApp, sensors, hotConnectors, screenSightPaused, blockedFoldersCount } = scope
  // The Notes app and the service that reads the user's notes have one name.
  const names = hotConnectors.map(({ name }) => name).filter((name) => name !== frontApp)
  const services = names.length > MOST_NAMED_SERVICES ? [countOf(names.length, 'service')] : names
  const seen = frontApp && (sensors.screen || sensors.ax) ? [frontApp, ...services] : services
  return [
    seen.length > 0 && `Jarn can read ${new Intl.ListFormat('en-GB').format(seen)}`,
    screenSightPaused && 'Screen paused',
    blockedFoldersCount > 0 && countOf(blockedFoldersCount, 'blocked folder'),
  ]
    .filter(Boolean)
    .join(' · ')
}

export function ScopeLine() {
  const [words, setWords] = useState('')
  useEffect(() => {
    let isCurrent = true
    window.jarn.loop.scope().then(
      (scope) => isCurrent && setWords(scopeWords(scope)),
      () => {},
    )
    return () => {
      isCurrent = false
    }
  }, [])
  return (
    <p className={classNames(styles.scope, text.oneLine)} title={words}>
      {words}
    </p>
  )
}
