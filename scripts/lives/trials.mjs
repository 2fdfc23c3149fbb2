import { parseAst } from 'vite';

/**
 * Wraps each condition of a file, so that a run can leave it out: one side of && and ||, an `if` without `else`, a filter.
 * `globalThis.leaveOut` gets its number, the value that it has when it is left out, and its value.
 */
export function withTrials(text) {
  const [before, after, trials] = [new Map(), new Map(), []];
  const said = ({ start, end }) => text.slice(start, end).replace(/\s+/g, ' ');

  function addTrial(node, without, what) {
    const id = trials.push({ line: text.slice(0, node.start).split('\n').length, what }) - 1;
    before.set(node.start, `${before.get(node.start) ?? ''}leaveOut(${id}, ${without}, (`);
    after.set(node.end, `))${after.get(node.end) ?? ''}`);
  }

  (function visit(node) {
    if (!node || typeof node !== 'object') return;
    if (node.type === 'LogicalExpression' && node.operator !== '??') {
      const { left, operator, right } = node;
      addTrial(left, operator === '&&', `[${said(left)} ${operator}] ${said(right)}`);
      addTrial(right, operator === '&&', `${said(left)} [${operator} ${said(right)}]`);
    }
    if (node.type === 'IfStatement' && !node.alternate) addTrial(node.test, false, `[${said(node)}]`);
    if (node.type === 'CallExpression' && node.callee.property?.name === 'filter' && node.arguments[0])
      addTrial(node.arguments[0], '() => true', `[.filter(${said(node.arguments[0])})]`);
    for (const part of Object.values(node)) [part].flat().forEach(visit);
  })(parseAst(text, { lang: 'ts' }));

  const code = Array.from(
    { length: text.length + 1 },
    (_, at) => `${after.get(at) ?? ''}${before.get(at) ?? ''}${text[at] ?? ''}`,
  );
  return { code: code.join(''), trials };
}
