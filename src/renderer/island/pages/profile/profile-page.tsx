import type { PanelPageProps } from '../../panel/dashboard-pages.tsx'
import { ProfileSection } from '../rows/section.tsx'
import { AppearanceSection } from './appearance-section.tsx'
import styles from './profile.module.css'

export const ProfilePage = (_props: PanelPageProps) => (
  <div className={styles.page}>
    <ProfileSection title="General">
      <AppearanceSection />
    </ProfileSection>
  </div>
)
