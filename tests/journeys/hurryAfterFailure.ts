import { afterEach, vi } from 'vitest'
import { followPatience, shortenPatience } from './patience'

followPatience((timeout) => vi.setConfig({ expect: { poll: { timeout } } }))

afterEach(({ task }) => {
  if (task.result?.state === 'fail') shortenPatience()
})
