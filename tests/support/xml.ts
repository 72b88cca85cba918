import { SaxesParser } from 'saxes';

export interface XmlElement {
  name: string;
  attributes: Record<string, string>;
  children: XmlElement[];
  text: string;
}

/** Reads a document strictly: anything that an editor's parser may refuse throws. */
export const parseXml = (source: string): XmlElement => {
  const root: XmlElement = { name: '', attributes: {}, children: [], text: '' };
  const open = [root];
  const parser = new SaxesParser();
  parser.on('error', (error) => {
    throw error;
  });
  parser.on('opentag', ({ name, attributes }) => {
    const element: XmlElement = { name, attributes, children: [], text: '' };
    open.at(-1)?.children.push(element);
    open.push(element);
  });
  parser.on('text', (text) => {
    const element = open.at(-1);
    if (element) element.text += text;
  });
  parser.on('closetag', () => open.pop());
  parser.write(source).close();
  const [document] = root.children;
  if (!document) throw new Error('An empty document');
  return document;
};

/** All elements of a name, at any depth, in the document's order. */
export const elementsOf = (parent: XmlElement, name: string): XmlElement[] =>
  parent.children.flatMap((child) => [
    ...(child.name === name ? [child] : []),
    ...elementsOf(child, name),
  ]);

/** The element at the end of a path of names, each the first child of that name. */
export const elementAt = (parent: XmlElement, ...path: string[]): XmlElement | undefined => {
  let element: XmlElement | undefined = parent;
  for (const name of path) element = element?.children.find((child) => child.name === name);
  return element;
};

export const textAt = (parent: XmlElement, ...path: string[]): string | undefined =>
  elementAt(parent, ...path)?.text.trim();
