import { useMemo, useRef } from 'react'
import { useInnerSize } from '../../shell/kit/useInnerSize'
import { createProjectPreviewRows, PROJECT_PREVIEW_GAP } from './createProjectPreviewRows'
import type { HeroCarouselItem } from './HeroCarouselItem'
import { ProjectCard } from './ProjectCard'
import './ProjectGrid.css'

/** All spaces, packed into rows that fill the stage. */
export function ProjectGrid({ items }: { readonly items: readonly HeroCarouselItem[] }) {
  const grid = useRef<HTMLDivElement>(null)
  const { width } = useInnerSize(grid)
  const rows = useMemo(() => createProjectPreviewRows(items, width), [items, width])
  return (
    <div className="project-grid-window">
      <div ref={grid} className="project-grid" style={{ gap: PROJECT_PREVIEW_GAP }}>
        {rows.map((row) => (
          <div key={row[0]?.item.id} className={items.length === 1 ? 'project-grid-lone' : undefined}>
            {row.map(({ item, width, height }) => (
              <ProjectCard key={item.id} item={item} style={{ width, height }} />
            ))}
          </div>
        ))}
      </div>
    </div>
  )
}
