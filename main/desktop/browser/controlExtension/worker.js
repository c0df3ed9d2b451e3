// @ts-nocheck It runs in the browser engine, on that engine's own globals.

// Opens the application's windows and tells how they fare. The main process calls these functions from outside
// and stays attached, which keeps this worker alive.

/** Answers the part of the main screen that windows can use. */
globalThis.startTelling = async () => {
  const tell = (event, window) => tellMainProcess(JSON.stringify({ event, window }))
  chrome.windows.onBoundsChanged.addListener((window) => tell('report', window))
  chrome.windows.onFocusChanged.addListener((id) => tell('focused', { id }))
  chrome.windows.onRemoved.addListener((id) => tell('removed', { id }))
  chrome.tabs.onUpdated.addListener((id, { status }) => {
    // Zooming counts for one window, and until it closes.
    if (status === 'complete') chrome.tabs.setZoomSettings(id, { scope: 'per-tab' })
  })
  const displays = await chrome.system.display.getInfo()
  const { left, top, width, height } = displays.find((display) => display.isPrimary).workArea
  return { x: left, y: top, width, height }
}

globalThis.openWindow = async (options) => {
  const window = await chrome.windows.create({ type: 'popup', ...options })
  return window.id
}
