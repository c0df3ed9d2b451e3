// Loaded first in each process of the test runner: were that ended by force, its tests would go on for minutes.
// Once they run, nothing may call this function.
const { exit } = process
process.once('disconnect', () => exit())
