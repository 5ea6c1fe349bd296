import { Corvane } from '../../core/root';
import '../../ui/behaviors/behaviorsManager';
import { ViewCube } from './viewCube';
import { ViewDividers } from './viewDividers';
import { viewsMoved } from './viewLayout';

const SUBSCRIBER = 'behaviors/cameraCubeBehavior';

/** A cube in every view, and the dividers between the views. */
Corvane.BehaviorsManager.registerBehavior('cameraCubeBehavior', {
  dependencies: ['eventManagerService', 'mainService', 'cameraPanelManager'],
  attach(element, events, main, manager) {
    const dividers = new ViewDividers(element.parentElement ?? element);
    let cubes: ViewCube[] = [];
    const forEachCube = (act: (cube: ViewCube) => void) => {
      for (const cube of cubes) act(cube);
    };
    const rebuild = () => {
      const { views } = main.getViewport();
      cubes = views.map((view, index) => new ViewCube(view, index));
      element.replaceChildren(...cubes.map(({ dom }) => dom));
      for (const [index, cube] of cubes.entries()) {
        if (index > 0) cube.dom.classList.remove(`cube-main-div-${views.length === 4 ? '' : 'four-viewpors-'}${index}`);
        cube.standOn(main.getGrid().getPositionCubeMode());
        cube.followCamera();
        manager.activateCameraRotate(index);
      }
      dividers.reset();
    };
    viewsMoved.add(() => forEachCube((cube) => cube.place()));
    manager.modeListeners.add(() => forEachCube((cube) => cube.showMode()));
    events.Viewport.ViewAmountChanged.subscribe(SUBSCRIBER, rebuild);
    events.Transformation.CameraTransformed.subscribe(SUBSCRIBER, (_, camera) => cubes[camera.getID()]?.followCamera());
    events.Central.RotationCubePositionChanged.subscribe(SUBSCRIBER, (side) =>
      forEachCube((cube) => cube.standOn(side)),
    );
    rebuild();
  },
});
