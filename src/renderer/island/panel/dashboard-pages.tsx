import { type ComponentType, type MouseEvent, useEffect, useState, useSyncExternalStore } from 'react'
import type { UserSettings } from '../../shared/user-settings/user-settings.ts'
import { GlassToaster } from '../../ui/glass/surfaces/glass-toaster.tsx'
import { giveKeyboardTo } from '../controls/keyboard.ts'
import { HistoryPage } from '../pages/history/history-page.tsx'
import { usePageData } from '../pages/page-data.ts'
import { ProfilePage } from '../pages/profile/profile-page.tsx'
import { ProjectHubPage } from '../pages/roadmap/roadmap-page.tsx'
import { SkillFilesPage } from '../pages/skills/skills-page.tsx'
import { dashToaster } from '../pages/toaster.ts'
import { TodayPage } from '../pages/today/today-page.tsx'
import { useTourDemo } from '../pages/tour-samples/tour-demo.ts'
import { WorkspacesPage } from '../pages/workspaces/workspaces-page.tsx'
import styles from './panel.module.css'

export interface PanelPageProps {
  /** The settings of the account; null until they have loaded, and while signed out. */
  settings: UserSettings | null
  /** Shows the change at once and sends it to the service. */
  save(change: Partial<UserSettings>): void
}

export interface HistoryPageProps {
  onHistoryCleared(): void
}

export type PanelPages = Record<string, ComponentType<PanelPageProps & HistoryPageProps>>

/** The page of each tab, by the tab's id. A tab without a page is not shown. */
export const PANEL_PAGES: PanelPages = {
  today: TodayPage,
  workspaces: WorkspacesPage,
  history: HistoryPage,
  profile: ProfilePage,
  skills: SkillFilesPage,
  roadmap: ProjectHubPage,
}

function useDashboardSettings(signedIn: boolean): PanelPageProps {
  const { choices } = usePageData()
  const [settings, setSettings] = useState<UserSettings | null>(null)

  useEffect(() => {
    if (!signedIn) return
    let isCurrent = true
    void choices.fetchUserSettings().then((fetched) => {
      if (isCurrent && fetched) setSettings(fetched)
    })
    return () => {
      isCurrent = false
    }
  }, [choices, signedIn])

  return {
    settings,
    save(change) {
      setSettings((current) => current && { ...current, ...change })
      void choices.saveUserSettings(change)
    },
  }
}

function takeKeyboardForText({ target, defaultPrevented }: MouseEvent): void {
  const field = !defaultPrevented && (target as Element).closest<HTMLElement>('input, textarea')
  if (field) giveKeyboardTo(field)
}

interface DashboardPagesProps extends HistoryPageProps {
  page: string
  signedIn: boolean
  pages: PanelPages
}

/** Shows one page of the panel, and the toasts of all. */
export function DashboardPagesInner({ page, signedIn, pages, onHistoryCleared }: DashboardPagesProps) {
  const settings = useDashboardSettings(signedIn)
  const Page = pages[page]
  const isTour = useTourDemo()
  const toasts = useSyncExternalStore(dashToaster.subscribe, dashToaster.toasts)
  useEffect(() => {
    // What succeeded after the panel was closed is no news by now.
    for (const { id, type } of dashToaster.toasts()) if (type !== 'error') dashToaster.dismiss(id)
  }, [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: the toasts of a page go with it
  useEffect(() => () => void dashToaster.dismiss(), [page])
  return (
    <>
      <GlassToaster toaster={dashToaster} align="center" maxVisible={1} className={styles.toasts} />
      {Page && (
        // The samples are there to be seen: pressing them would act on the user's own records.
        // biome-ignore lint/a11y/noStaticElementInteractions: it only follows the presses on the page's fields
        <div
          key={`${page} ${isTour}`}
          className={styles.sheet}
          inert={isTour}
          onMouseDown={takeKeyboardForText}
        >
          <Page {...settings} onHistoryCleared={onHistoryCleared} />
        </div>
      )}
      {toasts.length > 0 && <div className={styles.toastRoom} />}
    </>
  )
}
