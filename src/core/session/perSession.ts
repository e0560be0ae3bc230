import type { Session } from './session';

/** One object for each session, made when somebody first asks for it. It goes with the session. */
export function perSession<Thing>(create: (session: Session) => Thing): (session: Session) => Thing {
  const made = new WeakMap<Session, { thing: Thing }>();
  return (session) => {
    const known = made.get(session) ?? { thing: create(session) };
    made.set(session, known);
    return known.thing;
  };
}
