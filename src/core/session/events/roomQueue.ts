/** Runs the tasks of one room one after the other, those of different rooms side by side. */
export interface RoomQueue {
  /** Settles with the task; a failed one doesn't stop those behind it. */
  run<Result>(roomId: string, task: () => Promise<Result>): Promise<Result>;
}

export function createRoomQueue(): RoomQueue {
  const ends = new Map<string, Promise<unknown>>();
  return {
    run: (roomId, task) => {
      const before = ends.get(roomId);
      const result = before ? before.then(task) : task();
      const end = result
        .catch(() => undefined)
        .then(() => {
          if (ends.get(roomId) === end) ends.delete(roomId);
        });
      ends.set(roomId, end);
      return result;
    },
  };
}
