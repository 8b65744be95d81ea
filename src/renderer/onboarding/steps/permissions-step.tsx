/*
 * Puts a heading and a short explanation above the permission rows. The caller owns `steps`, and
 * this step keeps no state.
 */
import { PermissionRows } from '../../shared/permissions/permission-rows.tsx'
import type { PermissionSteps } from '../../shared/permissions/use-permission-steps.ts'
import styles from './permissions-step.module.css'

export const PermissionsStep = ({ steps }: { steps: PermissionSteps }) => (
  <section className={styles.permissions}>
    <h1>Let Jarn help</h1>
    <p>Jarn sees and clicks only when you ask. You can change this later.</p>
    <PermissionRows steps={steps} />
  </section>
)
