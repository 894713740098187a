/*
 * Rebuilds the tree of AssemblyScene from OpenSceneGraph nodes and offers picking, culling and
 * drawing as separate steps for a benchmark to time. Meshes become shared geometries, places
 * become matrix transforms above them, and one SceneView holds the camera and the scene for all
 * the steps. Follow() has to set the camera before any of them, and DrawFrame() needs a
 * BeginFrames() that returned true. Picking works without MakeTrees(), which only adds an index.
 */
#pragma once

#include <EGL/egl.h>
#include <EGL/eglext.h>
#include <osg/Geometry>
#include <osg/KdTree>
#include <osg/MatrixTransform>
#include <osgUtil/IntersectionVisitor>
#include <osgUtil/LineSegmentIntersector>
#include <osgUtil/SceneView>

#include "AssemblyScene.h"
#include "viewpoint/QOR3DViewpoint.h"

// The same scene and view in OpenSceneGraph, which draws through OpenGL without a window.
class AssemblyPeer {
 public:
  AssemblyPeer(int levels, int width, int height,
               const std::vector<AssemblyMesh>& meshes = AssemblyScene::GetMeshes())
      : _width(width), _height(height), _root(new osg::Group) {
    // The parts come before the tree, whose leaves take them by child number. So meshes must hold
    // at least AssemblyScene::Children of them.
    for (const AssemblyMesh& mesh : meshes) _parts.push_back(MakePart(mesh));
    AddChildren(*_root, levels - 1);
    _view->setDefaults();
    _view->setViewport(0, 0, width, height);
    // Keeps the near and far planes of the matrix that Follow() sets; otherwise culling would fit
    // its own to the scene.
    _view->setComputeNearFarMode(osg::CullSettings::DO_NOT_COMPUTE_NEAR_FAR);
    // Replaces the whole mask, so culling by size on the screen is off and only the frustum drops
    // parts.
    _view->setCullingMode(osg::CullSettings::VIEW_FRUSTUM_CULLING);
    _view->setSceneData(_root);
    _view->setFrameStamp(new osg::FrameStamp);
    // Works out the bounds of the whole tree now, or the first pick or cull would pay for it.
    _root->getBound();
  }

  void Follow(QOR3DViewpoint& viewpoint) {
    QOR4x4Matrix projection;
    viewpoint.ComputeProjectionMatrix(static_cast<float>(_width), static_cast<float>(_height), 1, projection);
    _view->setViewMatrix(osg::Matrixd(viewpoint.GetInverseMatrix().GetElements()));
    _view->setProjectionMatrix(osg::Matrixd(projection.GetElements()));
  }

  void MakeTrees() {
    osg::ref_ptr<osg::KdTreeBuilder> builder = new osg::KdTreeBuilder;
    _root->accept(*builder);
  }
  // From the upper left corner.
  bool Pick(float x, float y) {
    // OpenSceneGraph counts window rows from below: y = 216 of 720 becomes 504.
    osg::ref_ptr<osgUtil::LineSegmentIntersector> line = new osgUtil::LineSegmentIntersector(
        osgUtil::Intersector::WINDOW, x, static_cast<double>(_height) - y);
    osgUtil::IntersectionVisitor visitor(line);
    // Starts at the camera, not at the root, since its matrices turn window coordinates into a
    // line through the scene.
    _view->getCamera()->accept(visitor);
    return line->containsIntersections();
  }

  void Cull() { _view->cull(); }

  // False without a context.
  bool BeginFrames() {
    const auto getDisplay =
        reinterpret_cast<PFNEGLGETPLATFORMDISPLAYEXTPROC>(eglGetProcAddress("eglGetPlatformDisplayEXT"));
    const EGLDisplay display =
        getDisplay ? getDisplay(EGL_PLATFORM_SURFACELESS_MESA, nullptr, nullptr) : EGL_NO_DISPLAY;
    const EGLint wanted[] = {EGL_SURFACE_TYPE,
                             EGL_PBUFFER_BIT,
                             EGL_RENDERABLE_TYPE,
                             EGL_OPENGL_BIT,
                             EGL_DEPTH_SIZE,
                             24,
                             EGL_RED_SIZE,
                             8,
                             EGL_NONE};
    const EGLint size[] = {EGL_WIDTH, _width, EGL_HEIGHT, _height, EGL_NONE};
    EGLConfig config;
    EGLint count = 0;
    // eglChooseConfig also succeeds when nothing matches, so the count is checked too.
    if (!eglInitialize(display, nullptr, nullptr) || !eglBindAPI(EGL_OPENGL_API) ||
        !eglChooseConfig(display, wanted, &config, 1, &count) || count == 0)
      return false;
    const EGLSurface surface = eglCreatePbufferSurface(display, config, size);
    const EGLContext context = eglCreateContext(display, config, EGL_NO_CONTEXT, nullptr);
    if (!eglMakeCurrent(display, surface, surface, context)) return false;
    // Asks the context for its functions, so it has to be current by now.
    _view->getState()->initializeExtensionProcs();
    return true;
  }
  void DrawFrame() {
    _view->cull();
    _view->draw();
    // Waits until OpenGL has carried out the frame, so that a clock around this call counts the
    // drawing too.
    glFinish();
  }

 private:
  static osg::Geometry* MakePart(const AssemblyMesh& mesh) {
    osg::Geometry* const part = new osg::Geometry;
    const auto copy = [](const std::vector<float>& floats) {
      return new osg::Vec3Array(static_cast<unsigned>(floats.size() / 3),
                                reinterpret_cast<const osg::Vec3*>(floats.data()));
    };
    part->setVertexArray(copy(mesh.points));
    part->setNormalArray(copy(mesh.normals), osg::Array::BIND_PER_VERTEX);
    part->addPrimitiveSet(new osg::DrawElementsUInt(GL_TRIANGLES,
                                                    static_cast<unsigned>(3 * mesh.triangles.size()),
                                                    reinterpret_cast<const GLuint*>(mesh.triangles.data())));
    part->setUseDisplayList(false);
    part->setUseVertexBufferObjects(true);
    return part;
  }

  // Handles one level and calls itself for the next lower one, down to level 0, whose places hold
  // a shared part. levels = 4 gives 8 * 8 * 8 * 8 = 4,096 such places above only eight geometries.
  void AddChildren(osg::Group& group, int level) {
    for (int child = 0; child < AssemblyScene::Children; ++child) {
      osg::MatrixTransform* const place =
          new osg::MatrixTransform(osg::Matrixd(AssemblyScene::GetPlace(level, child).GetElements()));
      if (level == 0)
        place->addChild(_parts[child]);
      else
        AddChildren(*place, level - 1);
      group.addChild(place);
    }
  }

  const int _width, _height;
  std::vector<osg::ref_ptr<osg::Geometry>> _parts;
  osg::ref_ptr<osg::Group> _root;
  osg::ref_ptr<osgUtil::SceneView> _view = new osgUtil::SceneView;
};
