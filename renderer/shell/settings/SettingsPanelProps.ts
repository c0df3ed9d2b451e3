import type { UserPreferences } from '../preferences/userPreferences'
import type { SettingsStore } from './settingsStore'

export interface SettingsPanelProps {
  store: SettingsStore
  preferences: UserPreferences
  update(change: Partial<UserPreferences>): void
}
