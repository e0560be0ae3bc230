export function RootApp() {
  return <h1>QEL</h1>;
}
