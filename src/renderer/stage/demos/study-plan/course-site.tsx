/*
 * Renders a static course page from the data in course.ts: navigation, a list of due items, a
 * month calendar and the grading weights. Nothing here holds state or reacts to input. The due
 * list carries the anchor `ss-due`, which makes it addressable by name, and the highlighted entry
 * in the course navigation depends on an exact match with "Syllabus".
 */
import {
  Book,
  Calendar,
  CircleQuestionMark,
  Clock,
  Download,
  FileText,
  Gauge,
  Inbox,
  Lock,
  Rocket,
} from 'lucide-react'
import { COURSE_NAV_ITEMS, DUE_ITEMS, OCT_2026_CELLS, WEIGHT_GROUPS } from './course.ts'
import styles from './course-site.module.css'

/**
 * Keyed by displayName when rendered, so an icon should be listed once.
 */
const GLOBAL_NAV = [Gauge, Book, Calendar, Inbox, Clock, CircleQuestionMark]
/**
 * Eight angles, 45 degrees apart. The odd indices, such as 1 at 45 degrees, also get an inner dot,
 * which gives the four on the diagonals. The outer dots reach 9 + 2.2 = 11.2 from the centre and
 * so fit the view box, which extends to 12.
 */
const RING = Array.from({ length: 8 }, (_, i) => (i * Math.PI) / 4)

/** The logo of the learning platform: a ring of dots around four smaller ones. */
const SunLogo = () => (
  <svg width="24" height="24" viewBox="-12 -12 24 24" fill="#d8372a" aria-hidden="true">
    {RING.map((angle, i) => (
      <g key={angle}>
        <circle cx={9 * Math.cos(angle)} cy={9 * Math.sin(angle)} r="2.200" />
        {i % 2 === 1 && <circle cx={4 * Math.cos(angle)} cy={4 * Math.sin(angle)} r="1.300" />}
      </g>
    ))}
  </svg>
)

/**
 * Puts the cells out in the order given and adds no blanks itself. The week starts on Sunday and
 * October 1, 2026 is a Thursday, so an offset before the first day has to come from
 * OCT_2026_CELLS. A cell without a dueKey gets no data-due attribute.
 */
const DueCalendar = () => (
  <div className={styles.calendar}>
    <h3>October 2026</h3>
    <div>
      {['S', 'M', 'T', 'W', 'T', 'F', 'S'].map((letter, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a weekday is identified by its position
        <b key={i}>{letter}</b>
      ))}
      {OCT_2026_CELLS.map(({ day, dueKey }, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a day is identified by its position
        <span key={i} data-due={dueKey}>
          {day}
        </span>
      ))}
    </div>
  </div>
)

/** The page of a course on a learning platform: what is due, and when. */
export const CourseSite = () => (
  <section className={styles.site}>
    <div className={styles.global}>
      <SunLogo />
      {GLOBAL_NAV.map((Icon) => (
        <Icon key={Icon.displayName} size={17} />
      ))}
    </div>
    <ul className={styles.nav}>
      {COURSE_NAV_ITEMS.map((item) => (
        <li key={item} data-selected={item === 'Syllabus' || undefined}>
          {item}
        </li>
      ))}
    </ul>
    <article>
      <p className={styles.course}>
        <Lock size={10} />
        BIO 210, Section 2
      </p>
      <h2>
        Syllabus
        <span>
          <Download size={12} />
          PDF
        </span>
      </h2>
      <p>
        Cell biology, from membranes to metabolism. Late work loses 10% a day. The midterm covers chapters 1
        to 5.
      </p>
      <ul className={styles.due} data-anchor="ss-due">
        {DUE_ITEMS.map(({ key, day, title, kind }) => (
          <li key={key}>
            {kind === 'quiz' ? <Rocket size={13} /> : <FileText size={13} />}
            {title}
            <span>Oct {day}</span>
          </li>
        ))}
      </ul>
      <div className={styles.facts}>
        <DueCalendar />
        <dl>
          {WEIGHT_GROUPS.map(({ group, weight }) => (
            <div key={group}>
              <dt>{group}</dt>
              <dd>{weight}</dd>
            </div>
          ))}
        </dl>
      </div>
    </article>
  </section>
)
