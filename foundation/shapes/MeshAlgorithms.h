#pragma once

#include <QString>
#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "foundation/math/Matrix4.h"
#include "foundation/math/Vector.h"
#include "foundation/shapes/BoundingBox3D.h"
#include "foundation/shapes/Triangulation.h"

/// What can be done with triangulations. Functions that need large input run on all cores; all throw CbException when
/// their input breaks a rule.
namespace Geometry {

// --- Whole meshes ---

/// Appends a copy of `source`. Attributes missing on one side get their initial value there.
void Append(CTriangulation& target, const CTriangulation& source);

/// Normals turn with the inverse transpose. A mirroring matrix also swaps corners 1 and 2, so outside stays outside.
void Transform(CTriangulation&, const CbMatrix4Rf&);

/// Negates y and swaps corners 1 and 2: the one step between model files (right-handed) and the program (left-handed).
void MirrorY(CTriangulation&);

/// Moves the centre of the bounding box to the origin.
void CenterTriangulation(CTriangulation&);

/// The tight box around the transformed vertices, not around the transformed box.
KvBoundingBox3D ComputeBoundingBox(const CTriangulation&);
KvBoundingBox3D ComputeBoundingBox(const CTriangulation&, const CbMatrix4Rf&);

// --- Properties ---

struct SMassProperties {
  float volume;         // also the mass: density is 1
  CbVector3f centre;    // of mass
  CbMatrix3Cf inertia;  // about the centre
};
/// Nothing when the volume is not positive, as for an empty or inverted mesh.
std::optional<SMassProperties> ComputeMassProperties(const CTriangulation&);

/// Negative for a closed mesh that is inside out. The second form gives that of each component, see FindComponents.
double ComputeSignedVolume(const CTriangulation&);
std::vector<double> ComputeSignedVolumes(const CTriangulation&, std::span<const uint32_t> components);

/// Writes the attribute "normal": per vertex the mean of its triangles, weighted by area.
void ComputeNormals(CTriangulation&);
/// These normals for the same triangles over any positions; zero at a vertex without area around it.
std::vector<CbVector3f> ComputeNormals(const CTriangulation&, std::span<const CbVector3f> positions);
/// One step of smoothing, for one normal a vertex: it counts four times as much as each of its neighbours in each
/// triangle that they share.
void SmoothNormals(const CTriangulation&, std::span<CbVector3f> normals);

/// Writes the attribute "normalSet": triangles joined by edges that are bent by less than the angle share a number.
void IdentifyNormalSets(CTriangulation&, float angle = 0.523598776f);

/// Over the three edges of each triangle; 0 without triangles.
float ComputeMeanEdgeLength(const CTriangulation&);

/// Edges that lack a triangle on one side; 0 for closed solids, also for those that touch along an edge.
uint32_t CountOpenEdges(const CTriangulation&);

/// A component number per triangle, from 0 in order of first appearance. Triangles that share a vertex belong together.
std::vector<uint32_t> FindComponents(const CTriangulation&);
/// The tight box around each of these components, by its number.
std::vector<KvBoundingBox3D> ComputeComponentBoxes(const CTriangulation&, std::span<const uint32_t> components,
                                                   const CbMatrix4Rf& = {});

// --- Changes ---

/// Joins the ends of open edges that are at most that far apart. Triangles that shrink to a line are removed.
void WeldOpenEdges(CTriangulation&, float tolerance);

/// Flips the triangles that are wound against the greater part of their surface.
void MakeWindingConsistent(CTriangulation&);

/// Flips each shell of a closed mesh that is inside out. A shell within another flips with that one: voids stay voids.
void TurnShellsOutwards(CTriangulation&);

/// Closes the holes whose rim is at most that long, in millimetres. Adds triangles, never vertices.
void FillHoles(CTriangulation&, float longestRim);

/// Cuts off what lies outside the box. The cuts are closed, so a closed mesh stays closed.
void CutToBox(CTriangulation&, const KvBoundingBox3D&);

/// Collapses edges until at most that many triangles are left, or none can go without folding or opening the mesh.
void Simplify(CTriangulation&, uint32_t triangles);

// --- New solids ---

/// A closed line of points, the last one joined to the first.
using Polygon = std::vector<CbVector2f>;

/// The closed solid between z0 and z1 over an area. Direction of the polygons doesn't matter: a polygon inside another
/// is a hole in it, one inside the hole an island again. Polygons may touch in points but must not cross.
CTriangulation Extrude(std::span<const Polygon>, float z0, float z1);

struct SText {
  CTriangulation mesh;
  float width = 0, height = 0;  // of the letters' box in x and y
};
/// Solid letters in program coordinates: on z = 0, the baseline along +x from the origin, upper edges towards -y.
/// `height` is the font size: capital letters take about 0.7 of it. `depth` is the thickness in z.
/// Needs a QGuiApplication, for its fonts.
SText MakeText(const QString& text, const QString& font, float height, float depth);
/// As much of the text's end as such letters find room for in that width, behind an ellipsis if something is left out.
QString ShortenText(const QString& text, const QString& font, float height, float width);

/// A closed mesh through the points of a scan. Missing normals (an empty span) are estimated and turned outwards.
/// Points may come twice or in dense rows. Where the scan has gaps, the surface bridges them smoothly.
CTriangulation SurfaceFromPoints(std::span<const CbVector3f> points, std::span<const CbVector3f> normals = {});

}  // namespace Geometry
