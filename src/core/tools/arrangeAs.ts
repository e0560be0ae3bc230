/** The items in an earlier order of their ids. Those that are new since then follow at the end. */
export function arrangeAs<Item extends { id: string }>(order: readonly string[], items: readonly Item[]): Item[] {
  const places = new Map(order.map((id, index) => [id, index]));
  const placeOf = ({ id }: Item) => places.get(id) ?? order.length;
  return [...items].sort((one, other) => placeOf(one) - placeOf(other));
}
