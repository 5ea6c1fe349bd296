import { beforeEach, expect, test, vi } from 'vitest';
import type { HandlerCallbacks, InteractionExecutionContext, PointerLike } from './interactionService';
import { attachToolFilters, PointerDispatcher } from './pointerDispatcher';

const press = (which = 1) => ({ which, clientX: 3, clientY: 4 }) as PointerLike;

let dispatcher: PointerDispatcher;
let heard: string[];
const hear = (what: string) => () => void heard.push(what);

beforeEach(() => {
  dispatcher = new PointerDispatcher(() => ({ x: 3, y: 4 }));
  heard = [];
});

function startDragOnCamera(release = vi.fn()): void {
  dispatcher.layers.camera.setFilter('mousedown', (event, context) => {
    context.startInteractionWithPreparedHandlerUsingEvent(event, 'camera', {
      mousemove: hear('drag'),
      mouseup: (_, execution) => {
        execution.completeInteractionAndDetachHandler();
        release();
      },
    });
  });
  dispatcher.dispatch('mousedown', press());
}

test('a press that a layer claims goes on with its handler, while hovering works on', () => {
  dispatcher.layers.ruler.setFilter('mousemove', hear('ruler'));
  startDragOnCamera();
  expect(dispatcher.interaction).toMatchObject({ initialX: 3, initialY: 4, button: 1 });
  dispatcher.dispatch('mousemove', press());
  expect(heard).toEqual(['drag', 'ruler']);
  dispatcher.layers.tool.setFilter('mouseup', (_, context) => context.markEventHandled());
  dispatcher.dispatch('mouseup', press());
  expect([dispatcher.interaction, dispatcher.handler]).toEqual([undefined, undefined]);
  dispatcher.dispatch('mousemove', press());
  expect(heard).toEqual(['drag', 'ruler', 'ruler']);
});

test('a release that fails still ends the drag', () => {
  const failure = new Error('The release failed.');
  startDragOnCamera(
    vi.fn(() => {
      throw failure;
    }),
  );
  expect(() => dispatcher.dispatch('mouseup', press())).toThrow(failure);
  expect(dispatcher.interaction).toBeUndefined();
  dispatcher.dispatch('mousemove', press());
  expect(heard).toEqual([]);
});

test('a drag keeps the pointer until its own button comes up, unless it shares it', () => {
  dispatcher.layers.camera.setFilter('touchstart', hear('second finger'));
  const disturb = () => {
    dispatcher.dispatch('touchstart', press(0) as PointerLike & TouchEvent);
    dispatcher.dispatch('mousedown', press(2));
    dispatcher.dispatch('mouseup', press(2));
  };
  const startDrag = (others: HandlerCallbacks) => {
    const mouseup = (_: PointerLike, execution: InteractionExecutionContext) =>
      execution.completeInteractionAndDetachHandler();
    dispatcher.layers.gizmo.setFilter('mousedown', (event, context) => {
      heard.push(`press ${event.which}`);
      if (event.which === 1)
        context.startInteractionWithPreparedHandlerUsingEvent(event, 'drag', { mouseup, ...others });
    });
    dispatcher.dispatch('mousedown', press());
  };
  startDrag({});
  disturb();
  expect([heard, dispatcher.interaction?.button]).toEqual([['press 1'], 1]);
  dispatcher.dispatch('mouseup', press());
  expect(dispatcher.interaction).toBeUndefined();
  startDrag({ mousedown: () => {} });
  disturb();
  expect([heard, dispatcher.interaction]).toEqual([['press 1', 'press 1', 'second finger', 'press 2'], undefined]);
});

test('an unclaimed press starts nothing, and the first layer that handles it is the last asked', () => {
  dispatcher.dispatch('mousedown', press());
  expect(dispatcher.interaction).toBeUndefined();
  dispatcher.layers.picking.setFilter('mousedown', hear('picking'));
  dispatcher.layers.gizmo.setFilter('mousedown', (_, context) => {
    heard.push('gizmo');
    context.markEventHandled();
  });
  dispatcher.dispatch('mousedown', press());
  expect(heard).toEqual(['gizmo']);
});

test('a filter asked by identifier is not asked again by the scan, one asked by name is', () => {
  dispatcher.layers.camera.setFilter('mousedown', hear('camera'));
  dispatcher.layers.tool.setFilter('mousedown', (event, context) => {
    context.invokeLayerFilter('CAMERA', 'mousedown', event);
  });
  dispatcher.dispatch('mousedown', press());
  expect(heard).toEqual(['camera']);
  dispatcher.layers.tool.setFilter('mousedown', (event, context) => {
    context.invokeLayerFilter('camera', 'mousedown', event);
  });
  dispatcher.dispatch('mousedown', press());
  expect(heard).toEqual(['camera', 'camera', 'camera']);
  expect(() => dispatcher.resolveLayer('toString' as never)).toThrow('Unknown interactions layer id: toString');
  expect(() => dispatcher.resolveLayer(undefined)).toThrow('Interactions layer id is not specified');
});

test('while a tool has its filters, other buttons go to the camera; its end leaves those of the next tool', () => {
  const seen: unknown[] = [];
  dispatcher.layers.camera.setFilter('mousedown', (event, _context, extra) => void seen.push([event.which, extra]));
  const end = attachToolFilters(dispatcher.layers.tool, {
    mousedown: (_, context) => {
      heard.push('tool');
      context.markEventHandled();
    },
    mousemove: () => {},
  });
  dispatcher.dispatch('mousedown', press(1));
  dispatcher.dispatch('mousedown', press(3));
  expect([heard, seen]).toEqual([['tool'], [[3, true]]]);
  dispatcher.layers.tool.setFilter('mousemove', hear('next tool'));
  end();
  expect([dispatcher.layers.tool.hasFilter('mousedown'), dispatcher.layers.tool.hasFilter('mousemove')]).toEqual([
    false,
    true,
  ]);
});

test('a drag that borrows the tool layer gives back what was there, unless that has ended meanwhile', () => {
  const attach = (name: string) => attachToolFilters(dispatcher.layers.tool, { mousedown: hear(name) });
  const endTool = attach('tool');
  attach('drag')();
  dispatcher.dispatch('mousedown', press());
  expect(heard).toEqual(['tool']);
  const endDrag = attach('drag');
  endTool();
  endDrag();
  expect(dispatcher.layers.tool.hasFilter('mousedown')).toBe(false);
});
