/** "0:07", "12:30", "1:02:05". */
export function formatMediaTime(time: number): string {
  if (!Number.isFinite(time) || time < 0) return '0:00'
  const [hours, minutes] = [Math.floor(time / 3600), Math.floor(time / 60) % 60]
  const seconds = String(Math.floor(time) % 60).padStart(2, '0')
  return hours > 0 ? `${hours}:${String(minutes).padStart(2, '0')}:${seconds}` : `${minutes}:${seconds}`
}
