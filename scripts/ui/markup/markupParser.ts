import { decodeEntity } from './entities';
import { MarkupNode, Placeholder, type PlaceholderPurpose } from './markupNode';

type State =
  | 'WHITESPACE'
  | 'HTML_ENTITY'
  | 'ELEMENT_DETECTION'
  | 'ELEMENT_ATTRIBUTES'
  | 'ATTRIBUTE_NAME'
  | 'ATTRIBUTE_VALUE_COMING'
  | 'ATTRIBUTE_VALUE'
  | 'ATTRIBUTE_QUOTED_VALUE'
  | 'ATTRIBUTE_QUOTED_CLOSURE'
  | 'ELEMENT_CLOSING'
  | 'ELEMENT_CLOSURE_COMPLETION'
  | 'ELEMENT_SELF_CLOSING_DETECTION';

const isSpace = (character: string) => /[ \t\n\r]/.test(character);
const isLetter = (character: string) => /[A-Za-z]/.test(character);
const isNameRest = (character: string) => /[0-9-]/.test(character);

/** Reads tagged markup character by character; values may stand between its literal parts. */
export class MarkupParser {
  readonly #root = new MarkupNode();
  readonly #open: MarkupNode[] = [this.#root];
  #state: State = 'WHITESPACE';
  #buffer = '';
  #attributeName = '';
  #nextPlaceholder = 0;

  readonly #readers: Record<State, (character: string) => void> = {
    WHITESPACE: (character) => this.#readContent(character),
    HTML_ENTITY: (character) => this.#readEntity(character),
    ELEMENT_DETECTION: (character) => this.#readTagName(character),
    ELEMENT_ATTRIBUTES: (character) => this.#readAttributes(character),
    ATTRIBUTE_NAME: (character) => this.#readAttributeName(character),
    ATTRIBUTE_VALUE_COMING: (character) => this.#readValueStart(character),
    ATTRIBUTE_VALUE: (character) => this.#readPlainValue(character),
    ATTRIBUTE_QUOTED_VALUE: (character) => this.#readQuotedValue(character),
    ATTRIBUTE_QUOTED_CLOSURE: (character) => {
      if (character !== '"') throw this.#unexpected(character);
      this.#state = 'ELEMENT_ATTRIBUTES';
    },
    ELEMENT_CLOSING: (character) => this.#readClosingName(character),
    ELEMENT_CLOSURE_COMPLETION: (character) => {
      if (isSpace(character)) return;
      if (character !== '>') throw this.#unexpected(character);
      if (this.#current.isNamedTag) this.#checkClosingName();
      this.#close();
    },
    ELEMENT_SELF_CLOSING_DETECTION: (character) => {
      if (character !== '>') throw new Error(`Unexpected ${character} character during ${this.#state}`);
      this.#current.handleSelfClosure();
      this.#close();
    },
  };

  parse(parts: readonly string[]): MarkupNode {
    for (const [index, part] of parts.entries()) {
      for (const character of part) this.#readers[this.#state](character);
      this.#endLiteral();
      if (index < parts.length - 1) this.#takePlaceholder();
    }
    return this.#current;
  }

  get #current(): MarkupNode {
    const current = this.#open.at(-1);
    if (!current) throw new Error('More elements are closed than opened');
    return current;
  }

  #unexpected(character: string): Error {
    return new Error(`Unexpected ${character} during ${this.#state}`);
  }

  #takeBuffer(): string {
    const text = this.#buffer;
    this.#buffer = '';
    return text;
  }

  #pushText(): void {
    const text = this.#takeBuffer();
    if (text) this.#current.children.push(text);
  }

  #openNode(node: MarkupNode, next: State): void {
    this.#current.children.push(node);
    this.#open.push(node);
    this.#state = next;
  }

  #openNamed(next: State): void {
    const node = new MarkupNode();
    node.tagName = this.#takeBuffer();
    this.#openNode(node, next);
  }

  #close(): void {
    this.#open.pop();
    this.#buffer = '';
    this.#state = 'WHITESPACE';
  }

  #readContent(character: string): void {
    if (character === '<' || character === '&') {
      this.#pushText();
      this.#state = character === '<' ? 'ELEMENT_DETECTION' : 'HTML_ENTITY';
    } else this.#buffer += character;
  }

  #readEntity(character: string): void {
    if (character !== ';' && character !== '&' && !isSpace(character)) {
      this.#buffer += character;
      return;
    }
    if (character === '&' && this.#buffer) throw new Error('Unexpected & inside HTML entity');
    if (character === ';' && this.#buffer) this.#current.children.push(decodeEntity(this.#takeBuffer()));
    else if (!this.#buffer) this.#buffer = isSpace(character) ? `&${character}` : character;
    this.#state = 'WHITESPACE';
  }

  #readTagName(character: string): void {
    if (character === '/') {
      if (this.#buffer) throw this.#unexpected(character);
      this.#state = 'ELEMENT_CLOSING';
    } else if (isLetter(character)) this.#buffer += character;
    else if (isNameRest(character)) {
      if (!this.#buffer) throw new Error(`Unexpected ${character} at start of tag name during ${this.#state}?`);
      this.#buffer += character;
    } else if (isSpace(character)) {
      if (!this.#buffer) throw new Error(`Unexpected ${character} inside ${this.#state}`);
      this.#openNamed('ELEMENT_ATTRIBUTES');
    } else if (character === '>') {
      if (!this.#buffer) throw new Error(`Unexpected ${character} with empty tag name?`);
      this.#openNamed('WHITESPACE');
    } else throw this.#unexpected(character);
  }

  #readAttributes(character: string): void {
    if (isSpace(character)) return;
    if (character === '>') this.#state = 'WHITESPACE';
    else if (character === '/') this.#state = 'ELEMENT_SELF_CLOSING_DETECTION';
    else if (isLetter(character)) {
      this.#buffer += character;
      this.#state = 'ATTRIBUTE_NAME';
    } else throw this.#unexpected(character);
  }

  #readAttributeName(character: string): void {
    if (isLetter(character) || isNameRest(character)) this.#buffer += character;
    else if (character === '=') {
      if (!this.#buffer) throw new Error(`An ${character} during ATTRIBUTE_NAME without attribute name?`);
      this.#attributeName = this.#takeBuffer();
      this.#state = 'ATTRIBUTE_VALUE_COMING';
    }
  }

  #readValueStart(character: string): void {
    if (isSpace(character)) return;
    if (character === '=') throw this.#unexpected(character);
    if (character === '{' || character === '}') {
      throw new Error(
        `Suspicious usage of special character at unquoted ${this.#attributeName} attribute value? Could you forgot to prepend $ character?`,
      );
    }
    if (character === '"') this.#state = 'ATTRIBUTE_QUOTED_VALUE';
    else {
      this.#buffer += character;
      this.#state = 'ATTRIBUTE_VALUE';
    }
  }

  #readPlainValue(character: string): void {
    if (character === '=') throw this.#unexpected(character);
    if (character !== '>' && character !== '/') {
      this.#buffer += character;
      return;
    }
    this.#setLiteralValue();
    this.#state = character === '>' ? 'WHITESPACE' : 'ELEMENT_SELF_CLOSING_DETECTION';
  }

  #readQuotedValue(character: string): void {
    if (character === '>' || character === '<') throw this.#unexpected(character);
    if (character !== '"') {
      this.#buffer += character;
      return;
    }
    if (!this.#attributeName) {
      throw new Error(`Can't decide attribute name during ${this.#state} value processing?`);
    }
    this.#setLiteralValue();
    this.#state = 'ELEMENT_ATTRIBUTES';
  }

  #setLiteralValue(): void {
    if (!this.#attributeName) throw new Error('Unable to determine attribute name inside _useAttributeLiteralValue');
    this.#current.addAttributeValue(this.#attributeName, this.#takeBuffer());
    this.#attributeName = '';
  }

  #readClosingName(character: string): void {
    if (isLetter(character)) this.#buffer += character;
    else if (isNameRest(character)) {
      if (!this.#buffer) throw new Error(`Invalid character ${character} at begin of closing tag name`);
      this.#buffer += character;
    } else if (character === ' ' || character === '>') {
      this.#checkClosingName();
      if (character === '>') this.#close();
      else this.#state = 'ELEMENT_CLOSURE_COMPLETION';
    }
  }

  #checkClosingName(): void {
    if (this.#buffer !== this.#current.tagName) {
      throw new Error(`Unexpected tag name ${this.#buffer} at begin of closing tag name`);
    }
  }

  #endLiteral(): void {
    if (!this.#buffer) return;
    if (this.#state === 'ATTRIBUTE_NAME') this.#attributeName = this.#takeBuffer();
    else if (this.#state === 'WHITESPACE') this.#pushText();
    else if (this.#state === 'ELEMENT_DETECTION') {
      throw new Error(`Unexpected ${this.#buffer} literal buffered during detection`);
    } else throw new Error(`Unexpected ${this.#buffer} in buffer during ${this.#state} at end of literal`);
  }

  #takePlaceholder(): void {
    const position = this.#nextPlaceholder++;
    const make = (purpose: PlaceholderPurpose) => new Placeholder(position, purpose);
    switch (this.#state) {
      case 'WHITESPACE':
        this.#current.addContentPlaceholder(make('ContentValue'));
        break;
      case 'ELEMENT_DETECTION': {
        const node = new MarkupNode();
        node.tagValue = make('ComponentValue');
        this.#openNode(node, 'ELEMENT_ATTRIBUTES');
        break;
      }
      case 'ATTRIBUTE_VALUE_COMING':
        this.#setAttributePlaceholder(make('AttributeValue'), 'incoming attribute value', 'ELEMENT_ATTRIBUTES');
        break;
      case 'ATTRIBUTE_QUOTED_VALUE':
        this.#setAttributePlaceholder(
          make('AttributeValue'),
          'incoming quoted attribute value',
          'ATTRIBUTE_QUOTED_CLOSURE',
        );
        break;
      case 'ELEMENT_ATTRIBUTES':
        this.#current.addAttributeBagPlaceholder(make('AttributesBag'));
        break;
      case 'ELEMENT_CLOSING':
        if (!this.#current.isDynamicTag) throw new Error("Can't use dynamic tag closure for non-dynamic tag");
        this.#current.setTagClosurePlaceholder(make('TagClosure'));
        this.#state = 'ELEMENT_CLOSURE_COMPLETION';
        break;
      default:
        throw new Error(`Unable to use ${position} placeholder during ${this.#state}`);
    }
  }

  #setAttributePlaceholder(placeholder: Placeholder, purpose: string, next: State): void {
    if (!this.#attributeName) throw new Error(`Unable to determine attribute name for ${purpose}`);
    this.#current.addAttributePlaceholder(this.#attributeName, placeholder);
    this.#attributeName = '';
    this.#state = next;
  }
}
