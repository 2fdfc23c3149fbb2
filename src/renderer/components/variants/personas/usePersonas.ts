import { useState } from 'react';
import { answeredLine, type PersonaAnswer } from '../../../../shared/identity/personaWords';
import { stillLinkedLine } from '../../../../shared/records/variantWords';
import type { VariantRuling } from '../../../../shared/types/records/variants';
import { useActionsInTurn } from '../../../hooks/useAction';
import { useRequest } from '../../../hooks/useRequest';
import { useReasons } from '../useReasons';

/** Keeps the links and reasons of faces apart from those of a character's variants. */
const AXIS = 'persona';

export type Personas = ReturnType<typeof usePersonas>;

/** What the personas tab reads, and its writes. Each answers whether it worked, and leaves one note or one failure. */
export function usePersonas(name: string, faces: string[], onFacesChanged: (faces: string[]) => void) {
  const [note, setNote] = useState<string | null>(null);
  const [showsSetAside, setShowsSetAside] = useState(false);
  const reasons = useReasons(AXIS, [name, ...faces], (name) => setNote(`Recorded what “${name}” is.`));
  const report = useRequest(() => taleweft.writing.personaCandidates(), [name]);
  const setAside = useRequest(async () => {
    if (!showsSetAside) return null;
    return (await taleweft.writing.personaRulings()).filter(({ ruling }) => ruling === 'deferred');
  }, [showsSetAside]);

  const write = useActionsInTurn(async (act: () => Promise<string>) => {
    setNote(null);
    setNote(await act());
    report.reload();
    setAside.reload();
  });

  async function readFaces(): Promise<string[]> {
    const newFaces = await taleweft.writing.listPersonas(name);
    onFacesChanged(newFaces);
    return newFaces;
  }

  return {
    note,
    failure: write.failure ?? reasons.failure,
    reasonOf: reasons.reasonOf,
    report: report.failure ? null : report.data,
    suggestionFailure: report.failure ?? setAside.failure,
    setAside: setAside.data,
    showsSetAside,
    setShowsSetAside,

    record: (face: string, reason: string) =>
      write.run(async () => {
        await taleweft.writing.linkPersona(name, face);
        if (reason) await taleweft.variants.setReason(AXIS, face, reason);
        await readFaces();
        return `“${face}” and “${name}” are now recorded as one person wearing two faces. Neither row changed — the tool will simply never merge them.`;
      }),
    withdraw: (face: string) =>
      write.run(async () => {
        await taleweft.writing.unlinkPersona(name, face);
        const facesLeft = await readFaces();
        if (facesLeft.includes(face)) throw new Error(stillLinkedLine(name, face, facesLeft));
        return `“${face}” is no longer recorded as a face of this person. Both characters still exist.`;
      }),
    answer: (face: string, answer: PersonaAnswer) =>
      write.run(async () => {
        if (answer === 'same') await taleweft.writing.linkPersona(name, face).then(readFaces);
        else await taleweft.writing.rulePersona(name, face, answer, '');
        return answeredLine(answer, face, name);
      }),
    askAgain: ({ refA, refB }: VariantRuling) =>
      write.run(async () => {
        await taleweft.writing.clearPersonaRuling(refA, refB);
        return `“${refA}” and “${refB}” are back in your suggestions.`;
      }),
  };
}
