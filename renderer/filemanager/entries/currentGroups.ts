import { useEffect, useMemo, useRef, useState } from 'react'
import type { OrganizeEntry } from '../../canvascore/organize/organizeEntry'
import { useAppLanguage } from '../../shell/language/appLanguage'
import { useStore } from '../../shell/store/createStore'
import { fileManagerStore } from '../fileManagerStore'
import { delayToNextDateGrouping } from './dateGroups'
import { type FileManagerGroup, groupFileManagerEntries } from './groupFileManagerEntries'

/** The files on screen in their groups; `null` while they are not grouped. */
export function useCurrentGroups(entries: readonly OrganizeEntry[]): readonly FileManagerGroup[] | null {
  const groupKey = useStore(fileManagerStore, ({ preference }) => preference.groupKey)
  const language = useAppLanguage()
  const now = useGroupingTime()
  const last = useRef<readonly FileManagerGroup[]>([])
  // biome-ignore lint/correctness/useExhaustiveDependencies: the groups are named in the present language.
  const groups = useMemo(() => {
    if (groupKey === 'none') return null
    return keepUnchanged(groupFileManagerEntries(entries, groupKey, now), last.current)
  }, [entries, groupKey, now, language])
  useEffect(() => {
    last.current = groups ?? []
  }, [groups])
  return groups
}

/** A group with the same files keeps its list of them, so that it is not laid out anew. */
function keepUnchanged(
  groups: readonly FileManagerGroup[],
  known: readonly FileManagerGroup[],
): readonly FileManagerGroup[] {
  const knownEntries = new Map(known.map(({ id, entries }) => [id, entries]))
  return groups.map((group) => {
    const entries = knownEntries.get(group.id)
    const isUnchanged =
      entries?.length === group.entries.length &&
      entries.every((entry, index) => entry === group.entries[index])
    return isUnchanged ? { ...group, entries } : group
  })
}

/** Moves on shortly after each midnight, when today becomes yesterday. */
function useGroupingTime(): Date {
  const [now, setNow] = useState(() => new Date())
  useEffect(() => {
    const timer = setTimeout(() => setNow(new Date()), delayToNextDateGrouping(now))
    return () => clearTimeout(timer)
  }, [now])
  return now
}
