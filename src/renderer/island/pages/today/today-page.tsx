import { QuickToolsStrip } from '../../quick-tools/quick-tools-strip.tsx'
import { RoutinesCard } from '../../routines/routines-card.tsx'
import profile from '../profile/profile.module.css'

/** What waits for the user today, and what runs by itself. */
export const TodayPage = () => (
  <div className={profile.page}>
    <QuickToolsStrip />
    <RoutinesCard />
  </div>
)
