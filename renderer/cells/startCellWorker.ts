/**
 * A cell has no origin, so it starts a worker only from a plain script that it has made itself. What is said to the
 * worker before its module has come is said to it again.
 */
export function startCellWorker(address: string): Worker {
  const module = JSON.stringify(new URL(address, location.href).href)
  const script = `
    const early = []
    const keep = ({ data, ports }) => early.push(new MessageEvent('message', { data, ports }))
    addEventListener('message', keep)
    import(${module}).then(() => {
      removeEventListener('message', keep)
      early.forEach((event) => dispatchEvent(event))
    })`
  const file = URL.createObjectURL(new Blob([script], { type: 'text/javascript' }))
  return new Worker(file)
}
