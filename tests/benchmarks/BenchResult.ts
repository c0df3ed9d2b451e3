/** One measured figure and, where speed depends on the machine, what the same run compares it with. */
export interface BenchResult {
  readonly name: string
  readonly value: number
  readonly unit: string
  readonly yardstick?: { readonly name: string; readonly value: number }
}
